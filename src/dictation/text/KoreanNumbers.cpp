/*
 * Finds spoken Korean years, dates, times and bare hours by pattern and rewrites their numbers as
 * digits. Four passes run one after the other, each on the text that the last one gave. A pass
 * reads the numeral, checks it against the range of its unit and leaves the words alone when it
 * does not fit. Numerals that are digits already keep their form, which is why a second run
 * changes nothing.
 */
#include "dictation/text/KoreanNumbers.h"

#include <functional>
#include <optional>

#include <QStringList>

#include "platform/text/Unicode.h"

using platform::unicode::Regex;

namespace {

// The pieces that patterns name in angle brackets; one may use those below it.
constexpr std::pair<const char*, const char*> kPieces[] = {
    { "<sino>", "(?:<1-9>?천(?:<1-9>?백)?<1-99>?|<1-9>?백<1-99>?|<1-99>)" },
    { "<number>", "(?:[0-9]{1,2}|영|공|<1-99>)" },
    { "<1-99>", "(?:<1-9>?십<1-9>?|<1-9>)" },
    { "<1-9>", "[일이삼사오육칠팔구]" },
    { "<hour>", "(?:영|스무|스물(?:한|두|세|네)|열?(?:한|두|세|네|다섯|여섯|일곱|여덟|아홉)|열)" },
    { "<front>", R"((?<![\p{L}\p{N}]))" },
    { "<tail>",
        "(?=(?:입니다|이에요|예요|이야|인데|이고|이면|이랑|랑|하고|과|와|에서|에는|에도|에|부터|까지|쯤|경|은|는|이나|이|가|"
        "을|를|도|만|의|으로|로){0,2}<end>)" },
    { "<end>", R"((?![\p{L}\p{N}]))" },
};

// Compared with the whole numeral, before anything else is tried. 유 and 시 are the forms that 6 and
// 10 take before 월.
constexpr std::pair<const char*, int> kIrregular[] = { { "영", 0 }, { "공", 0 }, { "유", 6 }, { "시", 10 },
    { "스무", 20 } };
// Added up wherever they occur in the numeral: 스물세 is 20 + 3 = 23, 열두 is 10 + 2 = 12.
constexpr std::pair<const char*, int> kNativeParts[] = { { "스물", 20 }, { "열", 10 }, { "한", 1 }, { "두", 2 },
    { "세", 3 }, { "네", 4 }, { "다섯", 5 }, { "여섯", 6 }, { "일곱", 7 }, { "여덟", 8 }, { "아홉", 9 } };

Regex pattern(QString text)
{
    // One pass is enough because a piece uses only pieces further down: <sino> brings in <1-99>,
    // which brings in <1-9>. A new piece must stand above those it uses. Pieces hold no capturing
    // groups, or the group numbers used below would shift.
    for (const auto& [name, piece] : kPieces)
        text.replace(name, piece);
    return Regex(text);
}

int sinoValue(const QString& numeral)
{
    constexpr int kPlaces[] = { 10, 100, 1000 };
    int sum = 0;
    int digit = 0;
    for (const QChar syllable : numeral) {
        // A place takes the digit before it, or 1 if there is none, and uses it up. 천구백구십칠 gives
        // 1000 + 900 + 90, and the 7 left over is added at the end: 1997.
        if (const qsizetype place = QStringView(u"십백천").indexOf(syllable); place >= 0)
            sum += std::max(std::exchange(digit, 0), 1) * kPlaces[place];
        else
            digit = int(QStringView(u"일이삼사오육칠팔구").indexOf(syllable)) + 1;
    }
    return sum + digit;
}

int value(const QString& numeral)
{
    if (numeral.front().isDigit())
        return numeral.toInt();
    for (const auto& [word, number] : kIrregular) {
        if (numeral == word)
            return number;
    }
    int native = 0;
    for (const auto& [word, number] : kNativeParts)
        native += numeral.contains(word) ? number : 0;
    // The Sino-Korean syllables hold none of the native parts, so a sum of zero means that the
    // numeral is of the other kind.
    return native > 0 ? native : sinoValue(numeral);
}

// "10월"; none when no date or time has that number.
std::optional<QString> written(const QString& numeral, const char* unit, int lowest, int highest)
{
    const int number = value(numeral);
    if (number < lowest || number > highest)
        return std::nullopt;
    // Digits are copied and not printed anew, so "05" keeps its zero.
    return (numeral.front().isDigit() ? numeral : QString::number(number)) + unit;
}

// A match of which `rewrite` makes nothing stays.
QString rewritten(
    const QString& text, const Regex& regex, const std::function<std::optional<QString>(const QStringList&)>& rewrite)
{
    return regex.replaced(text, [&](const Regex::Match& match) {
        QStringList groups;
        // A group that took no part becomes an empty text, which the rewriters test for. The first
        // group is the whole match, and putting it back leaves the text as it was.
        for (const Regex::Group& group : match)
            groups += group.at < 0 ? QString() : text.mid(group.at, group.length);
        return rewrite(groups).value_or(groups.first());
    });
}

QString withYears(const QString& text)
{
    static const Regex year = pattern("<front>([0-9]{4}|<sino>) ?년<tail>");
    return rewritten(text, year, [](const QStringList& groups) {
        // 천 년 by itself is as likely a span of a thousand years. The lower limit likewise leaves 삼
        // 년, three years, alone, while 이천이십육년 becomes 2026년.
        return groups[1] == "천" ? std::nullopt : written(groups[1], "년", 1000, 9999);
    });
}

QString withDates(const QString& text)
{
    static const Regex date = pattern("<front>(유|시|[0-9]{1,2}|<sino>) ?월(?:( ?)((<number>) ?일)<tail>|<tail>)");
    return rewritten(text, date, [](const QStringList& groups) -> std::optional<QString> {
        const std::optional<QString> month = written(groups[1], "월", 1, 12);
        if (!month || groups[3].isEmpty())
            return month;
        // A day out of range does not undo the month: 시월 사십 일 becomes "10월 사십 일". Group 3 is the
        // day with its unit, group 4 its number alone.
        return *month + groups[2] + written(groups[4], "일", 1, 31).value_or(groups[3]);
    });
}

QString withTimes(const QString& text)
{
    static const Regex time =
        pattern("<front>([0-9]{1,2}|<hour>) ?시( ?)(<number>) ?분(?:( ?)(<number>) ?초<tail>|<tail>)");
    return rewritten(text, time, [](const QStringList& groups) -> std::optional<QString> {
        const std::optional<QString> hour = written(groups[1], "시", 0, 24);
        const std::optional<QString> minute = written(groups[3], "분", 0, 59);
        // Missing seconds give an empty text and not none, since none would veto the whole time.
        // Unlike in dates, one number out of range leaves everything as it was. 열두 시 삼십 분 becomes
        // "12시 30분".
        const std::optional<QString> second = groups[5].isEmpty() ? QString() : written(groups[5], "초", 0, 59);
        if (!hour || !minute || !second)
            return std::nullopt;
        return *hour + groups[2] + *minute + groups[4] + *second;
    });
}

// Without minutes 시 may as well be a poem, so more is asked of what stands around it.
QString withHours(const QString& text)
{
    // A spoken hour needs the space before 시, digits do not. Afterwards there must be one of these
    // particles, a punctuation mark or the end of the text: 세 시에 becomes "3시에", but 세 시를 stays.
    static const Regex hour =
        pattern("<front>([0-9]{1,2} ?|<hour> )시"
                "(?=(?:에|에는|에도|부터|까지|쯤|경|입니다|이에요|예요){1,2}<end>|[.,?!…、。]|$)");
    return rewritten(text, hour, [](const QStringList& groups) { return written(groups[1].trimmed(), "시", 0, 24); });
}

}

QString KoreanNumbers::apply(const QString& text)
{
    return withHours(withTimes(withDates(withYears(text))));
}
