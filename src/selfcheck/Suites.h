#pragma once

// Every suite, and the order in which they run.
namespace Suites {

void numberRouting();
void readHold();
void readAsEveryLanguage();
void sentenceEnds();
void spokenAndShown();
void voices();
void voicePicker();
void readerRenderStall();
void readerChanges();
void homeWidth();
void homeHistory();
void readerBarButtons();
void appleRespelling();
void shortcutRecorder();
void updateIndicator();
void enginePid();
void engineStates();
void engineProcess();
void engineServices();
void setupProgress();
void markdownCodeBlocks();
void markdownTableHeaderTint();
void markdownTableBorders();

inline constexpr void (*kInOrder[])() = {
    numberRouting,
    readHold,
    readAsEveryLanguage,
    sentenceEnds,
    spokenAndShown,
    voices,
    voicePicker,
    readerRenderStall,
    readerChanges,
    homeWidth,
    homeHistory,
    readerBarButtons,
    shortcutRecorder,
    appleRespelling,
    updateIndicator,
    enginePid,
    engineStates,
    engineProcess,
    engineServices,
    setupProgress,
    markdownCodeBlocks,
    markdownTableHeaderTint,
    markdownTableBorders,
};

}
