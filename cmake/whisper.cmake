# The library "whisper", built by scripts/whisper with our patches: dictation needs them.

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
file(GLOB whisperPatches ${PROJECT_SOURCE_DIR}/cmake/whisper-*.patch)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS
    ${PROJECT_SOURCE_DIR}/scripts/whisper ${whisperPatches} ${whisperSources}/include/whisper.h)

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
get_filename_component(whisperBuild ${whisperFolder} NAME)
target_compile_definitions(whisper INTERFACE WHISPER_BUILD="${whisperBuild}")
target_link_libraries(whisper INTERFACE ${whisperLibraries} Threads::Threads ${CMAKE_DL_LIBS})
