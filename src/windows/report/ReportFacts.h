#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <variant>
#include <vector>

#include <QStringList>

#include "foundation/settings/Prefs.h"

// What a problem report tells of the installation and the computer. Nothing in it was dictated or read aloud.
namespace IssueReport {

struct ModelMissing { };
struct ModelDownloading {
    double fraction;
};
struct ModelInstalled {
    int64_t bytes;
};
using ModelState = std::variant<ModelMissing, ModelDownloading, ModelInstalled>;

struct VoiceModel {
    QString name;
    int64_t bytes;
};

struct Facts {
    QString appName = "Quorvane";
    QString version {};
    QString build {};
    bool isRelease = true;
    QString bundlePath {};
    QString osVersion {};
    QString osBuild {};
    QString hwModel {};
    QString chip {};
    QString arch {};
    uint64_t memoryBytes = 0;
    std::optional<int64_t> freeDiskBytes {};
    QString locale {};
    QStringList preferredLanguages {};
    ModelState dictationModel {};
    std::vector<VoiceModel> voiceModels {};
    bool engineInstalled = false;
    bool engineReady = false;
    bool voiceReady = false;
    std::optional<QString> engineEnvVersion {};
    std::vector<LanguagePref> languages {};
    QString readVoice {};
    double speed = 1.0;
    bool dictationEnabled = true;
    bool liveTyping = true;
    bool separateShortcuts = true;
    bool accessibility = false;
    QString microphone {};
};

// Labels with their values, in plain English whatever the interface language.
using Fields = std::vector<std::pair<QString, QString>>;

// Never fails: what cannot be found out stays empty.
Facts collect();
Fields fields(const Facts& facts);

}
