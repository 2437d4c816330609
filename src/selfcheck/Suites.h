#pragma once

// Every suite, and the order in which they run.
namespace Suites {

void mixedSpeech();
void numberRouting();
void readHold();
void readAsEveryLanguage();
void sentenceEnds();
void spokenAndShown();
void prefsDecoding();
void settingsFiles();
void followAlong();
void voices();
void voicePicker();
void appleVoiceEnd();
void appleVoiceAudio();
void appleVoiceWords();
void systemVoiceWords();
void readerRenderStall();
void readerChanges();
void readerControls();
void readerStreams();
void displayLanguage();
void homeWidth();
void homeHistory();
void readingView();
void panelSizeButton();
void readerReturnsHome();
void readerBarButtons();
void spacePlacement();
void menuBarOverflow();
void shortcutRecorder();
void readShortcut();
void voiceKeyListener();
void droppedTaps();
void appleRespelling();
void highlightGaps();
void highlightColor();
void kokoroWords();
void readContent();
void updateIndicator();
void statusItem();
void haloWorking();
void dictationClipboard();
void enginePid();
void engineStates();
void engineProcess();
void engineServices();
void speechRecognition();
void setupProgress();
void markdownCodeBlocks();
void markdownTableHeaderTint();
void markdownTableBorders();

inline constexpr void (*kInOrder[])() = {
    mixedSpeech,
    numberRouting,
    readHold,
    readAsEveryLanguage,
    sentenceEnds,
    spokenAndShown,
    prefsDecoding,
    settingsFiles,
    followAlong,
    voices,
    voicePicker,
    appleVoiceEnd,
    appleVoiceAudio,
    appleVoiceWords,
    systemVoiceWords,
    readerRenderStall,
    readerChanges,
    readerControls,
    readerStreams,
    displayLanguage,
    homeWidth,
    homeHistory,
    readingView,
    panelSizeButton,
    readerReturnsHome,
    readerBarButtons,
    spacePlacement,
    menuBarOverflow,
    shortcutRecorder,
    readShortcut,
    voiceKeyListener,
    droppedTaps,
    appleRespelling,
    highlightGaps,
    highlightColor,
    kokoroWords,
    readContent,
    updateIndicator,
    statusItem,
    haloWorking,
    dictationClipboard,
    enginePid,
    engineStates,
    engineProcess,
    engineServices,
    speechRecognition,
    setupProgress,
    markdownCodeBlocks,
    markdownTableHeaderTint,
    markdownTableBorders,
};

}
