# The library "whisper": built by scripts/whisper, or on request the system's, which lacks our patch.

option(QUORVANE_SYSTEM_WHISPER "Use the installed whisper.cpp, whose threads do not give way to other programs" OFF)
if(QUORVANE_SYSTEM_WHISPER)
    find_package(whisper REQUIRED CONFIG)
    return()
endif()

# The library is kept apart for each compiler and processor, so the script has to know which these are.
string(JOIN " " whisperFlags -D_FORTIFY_SOURCE=2 ${guards})
set(whisperScript ${CMAKE_COMMAND} -E env CXX=${CMAKE_CXX_COMPILER} CC=${CMAKE_C_COMPILER} QUORVANE_PROCESSOR=${processor}
    QUORVANE_GUARDS=${whisperFlags}
    ${PROJECT_SOURCE_DIR}/scripts/whisper)
execute_process(COMMAND ${whisperScript} sources
    OUTPUT_VARIABLE whisperSources OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${whisperScript} folder
    OUTPUT_VARIABLE whisperFolder OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)

# The header stands for the folder of both, which lies in the user's cache and may be emptied at any time.
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS
    ${PROJECT_SOURCE_DIR}/scripts/whisper ${PROJECT_SOURCE_DIR}/cmake/whisper-give-way.patch ${whisperSources}/include/whisper.h)

set(whisperLibraries "")
foreach(name whisper ggml ggml-cpu ggml-base)
    list(APPEND whisperLibraries ${whisperFolder}/lib${name}.a)
endforeach()
add_custom_command(OUTPUT ${whisperLibraries}
    COMMAND ${whisperScript} build
    COMMENT "Building whisper.cpp, once for this machine")
add_custom_target(whisper-libraries ALL DEPENDS ${whisperLibraries})

add_library(whisper INTERFACE)
target_include_directories(whisper SYSTEM INTERFACE ${whisperSources}/include ${whisperSources}/ggml/include)
target_link_libraries(whisper INTERFACE ${whisperLibraries} Threads::Threads ${CMAKE_DL_LIBS})
