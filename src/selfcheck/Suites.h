/*
 * Declares the self-check suites and lists them in a table of names and functions that sets their
 * running order. A suite takes and returns nothing; what it finds goes out through checks made
 * while it runs, as in readerRenderStall. Adding one takes a definition, a declaration here and a
 * row in the table, for a declaration alone compiles but does not get the suite run.
 */
#pragma once

// Every suite, and the order in which they run.
namespace Suites {

// The order of these declarations has no effect on the run. Each must match its definition in
// namespace and parameters: a definition outside Suites, or with a parameter, is another function,
// and the row in the table then fails at link time.
void mixedSpeech();
void languageChoice();
void languageSwitch();
void numberRouting();
void readHold();
void readAsEveryLanguage();
void speechText();
void sentenceEnds();
void spokenAndShown();
void prefsDecoding();
void settingsFiles();
void histories();
void followAlong();
void voices();
void voicePicker();
void appleVoiceEnd();
void appleVoiceAudio();
void appleVoiceWords();
void systemVoiceWords();
// This one and readerChanges set Reader's mute for their own duration and put it back, so the
// suites after them do not inherit it.
void readerRenderStall();
void readerChanges();
void readerControls();
void readerStreams();
void readerTroubles();
void readerParts();
void anyText();
void settingsLayout();
void settingsEdits();
void welcomeSamples();
void welcomeClose();
void welcomePages();
void terms();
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
void issueReport();
void updateIndicator();
void updater();
void statusItem();
void litLetters();
void voiceKeyGestures();
void settling();
void liveSettling();
void takeSpacing();
void contextPrompting();
void takeSpacingReview();
void haloWorking();
void dictationClipboard();
// Declared before the two vocabulary suites but run after them: the table has vocabularyAdd,
// vocabularyCommitsOnEndEditing, longTakes, tripleTap.
void longTakes();
void tripleTap();
void vocabularyAdd();
void vocabularyCommitsOnEndEditing();
void enginePid();
void connectTestsA();
void connectTestsB();
void connectTestsC();
void connectTestsPill();
void connectTestsConnections();
void engineStates();
void engineProcess();
void engineServices();
void speechRecognition();
void modelFiles();
void speechStream();
void setupProgress();
void markdownCodeBlocks();
void markdownTableHeaderTint();
void markdownTableBorders();

// One row of the table. It owns nothing: in the rows below both members point to things that last
// for the whole program, a string literal and a function.
struct Suite {
    // Typed by hand beside the function, and no compiler check ties the two, so a renamed suite
    // needs both changed.
    const char* name;
    // A bare pointer has no room for captured state, so a suite has to build its own fixtures; a
    // lambda with captures would not convert.
    void (*run)();
};

// The length comes from the rows, so a new one needs no count changed. Being inline, the array is
// one object shared by the sources that include this header, and being constexpr it is filled in
// before any suite can run. A suite listed twice makes two rows, as nothing here looks for
// duplicates.
inline constexpr Suite kInOrder[] = {
    { "mixedSpeech", mixedSpeech },
    { "languageChoice", languageChoice },
    { "languageSwitch", languageSwitch },
    { "numberRouting", numberRouting },
    { "readHold", readHold },
    { "readAsEveryLanguage", readAsEveryLanguage },
    { "speechText", speechText },
    { "sentenceEnds", sentenceEnds },
    { "spokenAndShown", spokenAndShown },
    { "prefsDecoding", prefsDecoding },
    { "settingsFiles", settingsFiles },
    { "histories", histories },
    { "followAlong", followAlong },
    { "voices", voices },
    { "voicePicker", voicePicker },
    { "appleVoiceEnd", appleVoiceEnd },
    { "appleVoiceAudio", appleVoiceAudio },
    { "appleVoiceWords", appleVoiceWords },
    { "systemVoiceWords", systemVoiceWords },
    { "readerRenderStall", readerRenderStall },
    { "readerChanges", readerChanges },
    { "readerControls", readerControls },
    { "readerStreams", readerStreams },
    { "readerTroubles", readerTroubles },
    { "readerParts", readerParts },
    { "anyText", anyText },
    { "settingsLayout", settingsLayout },
    { "settingsEdits", settingsEdits },
    { "welcomeSamples", welcomeSamples },
    { "welcomeClose", welcomeClose },
    { "welcomePages", welcomePages },
    { "terms", terms },
    { "displayLanguage", displayLanguage },
    { "homeWidth", homeWidth },
    { "homeHistory", homeHistory },
    { "readingView", readingView },
    { "panelSizeButton", panelSizeButton },
    { "readerReturnsHome", readerReturnsHome },
    { "readerBarButtons", readerBarButtons },
    { "spacePlacement", spacePlacement },
    { "menuBarOverflow", menuBarOverflow },
    { "shortcutRecorder", shortcutRecorder },
    { "readShortcut", readShortcut },
    { "voiceKeyListener", voiceKeyListener },
    { "droppedTaps", droppedTaps },
    { "appleRespelling", appleRespelling },
    { "highlightGaps", highlightGaps },
    { "highlightColor", highlightColor },
    { "kokoroWords", kokoroWords },
    { "readContent", readContent },
    { "issueReport", issueReport },
    { "updateIndicator", updateIndicator },
    { "updater", updater },
    { "statusItem", statusItem },
    { "litLetters", litLetters },
    { "voiceKeyGestures", voiceKeyGestures },
    { "settling", settling },
    { "liveSettling", liveSettling },
    { "takeSpacing", takeSpacing },
    { "contextPrompting", contextPrompting },
    { "takeSpacingReview", takeSpacingReview },
    { "haloWorking", haloWorking },
    { "dictationClipboard", dictationClipboard },
    { "vocabularyAdd", vocabularyAdd },
    { "vocabularyCommitsOnEndEditing", vocabularyCommitsOnEndEditing },
    { "longTakes", longTakes },
    { "tripleTap", tripleTap },
    { "enginePid", enginePid },
    { "connectTestsA", connectTestsA },
    { "connectTestsB", connectTestsB },
    { "connectTestsC", connectTestsC },
    { "connectTestsPill", connectTestsPill },
    { "connectTestsConnections", connectTestsConnections },
    { "engineStates", engineStates },
    { "engineProcess", engineProcess },
    { "engineServices", engineServices },
    { "speechRecognition", speechRecognition },
    { "modelFiles", modelFiles },
    { "speechStream", speechStream },
    { "setupProgress", setupProgress },
    { "markdownCodeBlocks", markdownCodeBlocks },
    { "markdownTableHeaderTint", markdownTableHeaderTint },
    { "markdownTableBorders", markdownTableBorders },
};

}
