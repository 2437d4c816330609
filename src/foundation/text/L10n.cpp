/*
 * Maps language tags to the languages of the interface and looks up its texts in the current one.
 * Choosing a language loads its table over the English one, publishes the result through an atomic
 * pointer and then posts the change. Look-ups read that pointer without taking the lock, which
 * works because loaded texts stay in memory unchanged. Until a language is chosen, English serves.
 */
#include "foundation/text/L10n.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

#include <QFile>
#include <QJsonArray>
#include <QLocale>
#include <QRegularExpression>

#include "foundation/AppPaths.h"
#include "foundation/text/StringTable.h"
#include "platform/system/Bundle.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"
#include "platform/text/Languages.h"

namespace AppLanguages {

namespace {

struct Row {
    AppLanguage language;
    const char* rawValue;
    const char* nativeName;
    const char* readingLocale;
};

// Must stay in the order of AppLanguage, whose values are the indexes that row uses.
constexpr Row kRows[] = {
    { AppLanguage::English, "en", "English", "en-US" },
    { AppLanguage::Japanese, "ja", "日本語", "ja-JP" },
    { AppLanguage::Chinese, "zh-Hans", "简体中文", "zh-CN" },
    { AppLanguage::Korean, "ko", "한국어", "ko-KR" },
    { AppLanguage::Spanish, "es", "Español", "es-ES" },
};

constexpr const Row& row(AppLanguage language)
{
    return kRows[size_t(language)];
}

const QString kRememberedKey = QStringLiteral("AppleLanguages");

}

QString rawValue(AppLanguage language)
{
    return row(language).rawValue;
}

std::optional<AppLanguage> fromRawValue(const QString& value)
{
    // Needs the exact value: "zh" gives nothing here, while resolve takes it for Chinese.
    for (const Row& row : kRows)
        if (value == QLatin1String(row.rawValue))
            return row.language;
    return std::nullopt;
}

QString nativeName(AppLanguage language)
{
    return QString::fromUtf8(row(language).nativeName);
}

QString locale(AppLanguage language)
{
    return rawValue(language);
}

QString readingLocale(AppLanguage language)
{
    return row(language).readingLocale;
}

AppLanguage resolve(const QString& tag)
{
    static const QRegularExpression separator("[-_]");
    const QString code = tag.section(separator, 0, 0, QString::SectionSkipEmpty).toLower();
    // Only the first two letters of a row count, so "zh_TW" finds "zh-Hans"; a code such as "fr"
    // ends as English.
    for (const Row& row : kRows)
        if (code == QLatin1String(row.rawValue, 2))
            return row.language;
    return AppLanguage::English;
}

AppLanguage system()
{
    // When nothing is remembered, the first element of the empty array reads as an empty text,
    // which leads to the system's list.
    const QString remembered = defaults().value(kRememberedKey).toArray().first().toString();
    return resolve(remembered.isEmpty() ? platform::preferredLanguages().first() : remembered);
}

}

namespace L10n {

namespace {

struct Texts {
    AppLanguage language;
    QHash<QString, QString> table;
    QLocale locale;
};

// Each language's texts are read once and stay: another thread may be looking something up in them.
const Texts* texts(AppLanguage language)
{
    static std::mutex mutex;
    // A map does not move its elements when others are added, so the pointers handed out stay
    // valid; the map itself is never destroyed.
    static auto& held = *new std::map<AppLanguage, Texts>;
    const std::lock_guard lock(mutex);
    if (const auto found = held.find(language); found != held.end())
        return &found->second;
    QHash<QString, QString> table = load(AppLanguage::English);
    // Replaces the English texts that the language has too and leaves the rest as a fallback.
    table.insert(load(language));
    return &held.emplace(language, Texts { language, table, QLocale(AppLanguages::locale(language)) }).first->second;
}

std::atomic<const Texts*> s_current = nullptr;

const Texts& current()
{
    // Acquire pairs with the release in use: whoever sees the new pointer also sees the finished
    // table behind it.
    if (const Texts* const chosen = s_current.load(std::memory_order_acquire))
        return *chosen;
    static const Texts* const english = texts(AppLanguage::English);
    return *english;
}

QString written(const QVariant& argument, const QString& precision, const QLocale& locale)
{
    // The argument's type decides, not the letter in the place: a double under "%d" still gets six
    // decimals, and a precision has no effect on a whole number. In Spanish, 0.5 under "%.1f"
    // reads "0,5".
    if (argument.typeId() == QMetaType::Double)
        return locale.toString(argument.toDouble(), 'f', precision.isEmpty() ? 6 : precision.toInt());
    if (argument.typeId() == QMetaType::LongLong)
        return locale.toString(argument.toLongLong());
    return argument.toString();
}

}

AppLanguage language()
{
    return current().language;
}

void use(AppLanguage language)
{
    platform::expectMainThread();
    // Read before the store, or the comparison below would find no change. The notice comes after
    // the store, so that windows reading their texts again get the new ones.
    const AppLanguage before = current().language;
    s_current.store(texts(language), std::memory_order_release);
    if (language != before)
        platform::post(kLanguageChanged);
}

QHash<QString, QString> load(AppLanguage language)
{
    const auto path =
        platform::bundle::resource("resources/" + AppLanguages::rawValue(language) + ".lproj/Localizable.strings");
    QFile file(path.value_or(QString()));
    // A missing or unreadable file gives an empty table, so the language shows English texts.
    return path && file.open(QIODevice::ReadOnly) ? parseStringTable(file.readAll()) : QHash<QString, QString>();
}

void rememberForSystem(AppLanguage language)
{
    // Stored as a list of one, the form in which AppLanguages::system reads it.
    defaults().set(AppLanguages::kRememberedKey, QJsonArray { AppLanguages::rawValue(language) });
}

QString string(const QString& english)
{
    return current().table.value(english, english);
}

QString format(const QString& english, const QVariantList& arguments)
{
    static const QRegularExpression place(R"(%(?:%|(?:(\d+)\$)?(?:\.(\d+))?(?:@|l*[dif])))");
    // Taken once, so the format and its numbers come from the same language even when another
    // thread changes it meanwhile.
    const Texts& texts = current();
    const QString format = texts.table.value(english, english);
    QString result;
    qsizetype copied = 0;
    qsizetype next = 0;
    for (auto places = place.globalMatch(format); places.hasNext();) {
        const QRegularExpressionMatch match = places.next();
        result += QStringView(format).mid(copied, match.capturedStart() - copied);
        copied = match.capturedEnd();
        if (match.capturedView() == u"%%") {
            result += '%';
            continue;
        }
        // Numbered places count from 1 and do not advance next: "%2$@: %1$d" with 3 and "x" gives
        // "x: 3". An index without an argument yields an empty text.
        const qsizetype index = match.hasCaptured(1) ? match.capturedView(1).toInt() - 1 : next++;
        result += written(arguments.value(index), match.captured(2), texts.locale);
    }
    return result += QStringView(format).mid(copied);
}

QString joined(const QString& sentence, const QString& next)
{
    // The sentence's own last character decides, not the current language.
    return sentence + (sentence.endsWith(u'。') ? "" : " ") + next;
}

}
