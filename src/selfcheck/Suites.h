#pragma once

// Every suite, and the order in which they run.
namespace Suites {

void numberRouting();
void readHold();
void readAsEveryLanguage();
void sentenceEnds();
void spokenAndShown();
void prefsDecoding();
void settingsFiles();
void voices();
void voicePicker();
void readerRenderStall();
void readerChanges();
void displayLanguage();
void homeWidth();
void homeHistory();
void readerBarButtons();
void shortcutRecorder();
void appleRespelling();
void highlightColor();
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
    prefsDecoding,
    settingsFiles,
    voices,
    voicePicker,
    readerRenderStall,
    readerChanges,
    displayLanguage,
    homeWidth,
    homeHistory,
    readerBarButtons,
    shortcutRecorder,
    appleRespelling,
    highlightColor,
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
