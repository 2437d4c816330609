#pragma once

#include <array>
#include <optional>
#include <type_traits>

#include <QHash>
#include <QString>
#include <QVariant>

#include "platform/text/UserText.h"

// The languages that the interface speaks, in the order in which they are listed.
enum class AppLanguage { English, Japanese, Chinese, Korean, Spanish };

namespace AppLanguages {

inline constexpr std::array kAll { AppLanguage::English, AppLanguage::Japanese, AppLanguage::Chinese,
    AppLanguage::Korean, AppLanguage::Spanish };

QString rawValue(AppLanguage language);     // "en", "ja", "zh-Hans", "ko", "es"
std::optional<AppLanguage> fromRawValue(const QString& value);
QString nativeName(AppLanguage language);
QString locale(AppLanguage language);     // for platform/text/Unicode.h
QString readingLocale(AppLanguage language);     // "en-US", "ja-JP", ...

// The interface language for any language tag; English for those it does not speak.
AppLanguage resolve(const QString& tag);

// For the first of the user's preferred languages; the remembered one, when there is one, comes before the system's.
AppLanguage system();

}

// Holds the current interface language and its texts. `use` runs on the main thread, look-ups on any.
namespace L10n {

// Posted by `use` when the language changes: every open window reads its texts again.
inline const QString kLanguageChanged = QStringLiteral("quorvane.appLanguageChanged");

AppLanguage language();
void use(AppLanguage language);

// The language's own table, by English text. The English one holds only the texts that read differently here.
QHash<QString, QString> load(AppLanguage language);

// The program prefers this language from its next start on, before any settings are read.
void rememberForSystem(AppLanguage language);

QString string(const QString& english);

// Fills "%@" (texts), "%d" (whole numbers), "%.1f" (numbers) and "%1$@"-like places. Numbers are written as the
// language writes them.
QString format(const QString& english, const QVariantList& arguments);

// One sentence behind another; Japanese and Chinese put no space between them.
QString joined(const QString& sentence, const QString& next);

template <typename Value> QVariant argument(const Value& value)
{
    if constexpr (std::is_integral_v<Value>)
        return qlonglong(value);
    else
        return value;
}

}

// The text in the current interface language; the English text when there is no translation.
inline QString L(const QString& english)
{
    return L10n::string(english);
}

template <typename... Arguments>
requires(sizeof...(Arguments) > 0) QString L(const QString& english, const Arguments&... arguments)
{
    return L10n::format(english, { L10n::argument(arguments)... });
}
