#pragma once

#include <optional>
#include <span>
#include <vector>

#include <QStringList>

// A take that changes between English and one other language: where it is cut, and whether its text can be trusted.
namespace LanguageSwitch {

inline constexpr double kWindow = 1.5;     // the seconds of sound that one reading judges

// What the watch heard in the window that ends so many seconds into the take.
struct Reading {
    double end = 0;
    QString code;
    float share = 0;

    bool isSure() const { return share >= 0.9F; }
};
using Readings = std::vector<Reading>;

struct Part {
    size_t start = 0;     // in samples
    size_t end = 0;     // the first one that is not of it
    QString language;

    std::span<const float> of(std::span<const float> take) const { return take.subspan(start, end - start); }
};
using Parts = std::vector<Part>;

struct Decision {
    std::optional<Parts> parts;     // none: the take stays whole
    QString reason;     // why it does

    QString summary() const { return parts ? "split" : "no split: " + reason; }
};

// Cutting: LanguageSwitch.cpp

// The end of the next window to read, if the samples reach one that ends later than `after`.
std::optional<double> gridEnd(size_t samples, double after);

// `opening` is the language that a live take was begun in.
Decision explain(std::span<const float> samples, const Readings& readings, const std::optional<QString>& opening = {});
std::optional<Parts> parts(
    std::span<const float> samples, const Readings& readings, const std::optional<QString>& opening = {});

// Whether the part is only the sound of the room.
bool isQuietPart(const Part& part, std::span<const float> samples);

// "en→ko at 3.20s"
QString described(const Parts& parts);

// The one of the parts' languages that is not English.
QString otherLanguage(const Parts& parts);

// Judging texts: LanguageEvidence.cpp

// Whether English is declared beside a language whose text can be told from it.
bool applies(const QStringList& declared);

bool hasOwnScript(const QString& code);

// Whether half of the words or more are in the language's own script.
bool writtenIn(const QString& text, const QString& code);

// Whether the text of a whole take holds both of its languages, and by which figures.
struct Kept {
    bool all = false;
    QString why;
};
Kept keptAllCheck(const QString& text, const Parts& parts);
bool keptAll(const QString& text, const Parts& parts);

// Whether a part in a language of Latin letters came out in others.
bool partDisagrees(const QString& text, const QString& code);

// Beside these languages an English part is decoded in both, and `text` is what came out in the other one.
bool reachesLatinCheck(const QString& code);
bool englishPartIsOther(const QString& text, const QString& other, double englishLogprob, double otherLogprob);

}
