#pragma once

#include <vector>

#include <QStringList>

// Comparing two texts by their words, their letters and their sound. Pure functions.
namespace ContextPrompt {

// Words of one text and those that stand for them in another; either side may be empty.
struct Change {
    QString before;
    QString after;

    bool operator==(const Change&) const = default;
};
using Changes = std::vector<Change>;

QStringList letters(const QString& text);     // with the digits, in lower case
QStringList words(const QString& text);     // in scripts without spaces each letter is one

// Punctuation is no change; case is.
Changes changes(const QString& before, const QString& after);

// The length of the longest run of letters that also stands in `from`, and not in `notIn`.
int copiedRun(const QStringList& letters, const QStringList& from, const QStringList& notIn = {});

int editDistance(const QStringList& one, const QStringList& other);

// A loose key that a word has in common with its spelling in Hangul.
QString phonetic(const QString& text);

// From 0 to 1, which means that they sound the same.
double soundsLike(const QString& one, const QString& other);

}
