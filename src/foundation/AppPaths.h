#pragma once

#include <array>
#include <optional>

#include <QString>

#include "foundation/Color.h"
#include "platform/system/Defaults.h"

// Which build runs, and the names, places and values that the whole program shares. All are set before main begins
// and never change; initialisers of other globals must not read them.

extern const bool kIsReleaseVariant;
extern const QString kBundleID;

// Takes all files of automated runs; only a development build has one.
extern const std::optional<QString> kTestHome;

platform::Defaults& defaults();

extern const QString kVariantSuffix;     // " Dev", for names shown to the user
extern const QString kVariantSlug;     // "-dev", for the settings folder

extern const QString kSupportDir;
extern const QString kSocketPath;
extern const QString kVenvPython;
extern const QString kEngineAgentLabel;
extern const QString kEngineAgentPlist;
extern const int kEnginePort;
extern const QString kEngineHTTP;
extern const QString kServerScript;
extern const QString kSetupScript;
extern const QString kFetchWhisperScript;

inline constexpr std::array kSpeeds { 0.5, 0.6, 0.7, 0.8, 0.9, 1.0, 1.1, 1.2, 1.3, 1.4, 1.5, 1.6, 1.7, 1.8, 1.9, 2.0,
    2.25, 2.5, 2.75, 3.0, 3.5, 4.0 };

inline constexpr Color kGlowViolet = Color::bytes(122, 92, 255);
inline constexpr Color kBodyColor = SystemColor::kLabel;
inline constexpr Color kHighlightBG = Color::bytes(214, 243, 68);
inline constexpr Color kHighlightInk = Color::bytes(20, 22, 10);
inline constexpr Color kHighlightSentenceBG = kHighlightBG.withAlpha(0.14);

// The path of one of the speech engine's scripts, whether or not it exists.
QString bundledResource(const QString& name);

// "1x", "0.5x", "2.25x"
QString speedTitle(double speed);
