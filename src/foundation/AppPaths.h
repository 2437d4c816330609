#pragma once

#include <optional>

#include <QString>

#include "platform/system/Defaults.h"
#include "platform/system/LoginItem.h"

// Which build runs, and the names and places that the whole program shares. All are set before main begins
// and never change; initialisers of other globals must not read them.

extern const bool kIsReleaseVariant;
extern const QString kBundleID;

// Takes all files of automated runs; only a development build has one.
extern const std::optional<QString> kTestHome;

platform::Defaults& defaults();
platform::LoginItem loginItem();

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

// The path of one of the speech engine's scripts, whether or not it exists.
QString bundledResource(const QString& name);
