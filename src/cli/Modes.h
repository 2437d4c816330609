#pragma once

#include "cli/Arguments.h"

// The command-line modes: what `main` runs in place of the application when one of their flags is given.
namespace Modes {

using Run = int (*)(const Arguments&);     // the exit status

// The first mode whose flag counts as given; none: the application starts.
Run find(const Arguments& arguments);

// AccessibilityModes.cpp
int axDump(const Arguments& arguments);
int axProbe(const Arguments& arguments);

// ContextModes.cpp
int contextReport(const Arguments& arguments);
int contextProbe(const Arguments& arguments);

// LiveSimulation.cpp, PlainEditor.cpp
int liveSim(const Arguments& arguments);
int plainEditor(const Arguments& arguments);

// LivePlanTest.cpp
int livePlanTest(const Arguments& arguments);

// TextModes.cpp
int clean(const Arguments& arguments);
int routeTest(const Arguments& arguments);

// SoundModes.cpp
int appleVoiceTest(const Arguments& arguments);
int stitchTest(const Arguments& arguments);

// IconPictures.cpp
int menubarPng(const Arguments& arguments);

// ReadTest.cpp
int readTest(const Arguments& arguments);

// HomePictures.cpp
int voicePickerPng(const Arguments& arguments);
int homePng(const Arguments& arguments);

// pictures/SettingsPictures.cpp
int settingsPng(const Arguments& arguments);
int upgradeAlertPng(const Arguments& arguments);
// WelcomeModes.cpp
int welcomePng(const Arguments& arguments);
int termsCheck(const Arguments& arguments);
// pictures/ConnectPictures.cpp
int connectPillPng(const Arguments& arguments);
int connectConsentPng(const Arguments& arguments);

// GlowModes.cpp
int haloPng(const Arguments& arguments);
int haloDemo(const Arguments& arguments);

// ReaderPictures.cpp
int readerPng(const Arguments& arguments);
int readerBarPng(const Arguments& arguments);

// EngineModes.cpp
int voiceMenu(const Arguments& arguments);
int appleOnlyVoices(const Arguments& arguments);
int languages(const Arguments& arguments);
int upgradeRoutes(const Arguments& arguments);
int installExtra(const Arguments& arguments);
int catalogRefreshTest(const Arguments& arguments);
int syncSettings(const Arguments& arguments);

// DictateFile.cpp
int dictateFile(const Arguments& arguments);

// MicrophoneModes.cpp
int dictate(const Arguments& arguments);
int micRestartTest(const Arguments& arguments);

// GestureModes.cpp
int gestureTest(const Arguments& arguments);
int gestureSim(const Arguments& arguments);

// KeyModes.cpp
int tapStallTest(const Arguments& arguments);

// SettingsModes.cpp
int paths(const Arguments& arguments);
int version(const Arguments& arguments);
int prefsCheck(const Arguments& arguments);
int issueReport(const Arguments& arguments);

// RecognitionModes.cpp
int align(const Arguments& arguments);
int transcribe(const Arguments& arguments);
int detectLanguage(const Arguments& arguments);
int compareHeard(const Arguments& arguments);

// CheckModes.cpp
int unitTest(const Arguments& arguments);

}
