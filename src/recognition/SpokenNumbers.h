#pragma once

#include <QMap>
#include <QString>

// Numbers as words, so that "3" and "three" count as the same. Of a language, the first two letters count.
namespace SpokenNumbers {

// Every run of digits in words: "3시" -> " 세 시", "12" -> " twelve ", "13" -> " digitsonethree ".
QString inWords(const QString& text, const QString& language);

bool isNumber(const QString& lowerCaseWord, const QString& language);

// A number that has no word of its own here, spelled digit by digit.
bool isSpelled(const QString& lowerCaseWord);

// How often each number occurs in a text in words.
QMap<QString, int> counted(const QString& text, const QString& language);

}
