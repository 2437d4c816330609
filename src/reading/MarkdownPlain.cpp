#include "platform/Unicode.h"
#include "reading/Markdown.h"

using platform::unicode::Regex;

namespace {

QString withoutCode(const QString& text)
{
    static const Regex fenced(R"(```[ \t]*([A-Za-z0-9_+-]*)[ \t]*\n?([\s\S]*?)```)", Regex::AnchorsMatchLines);
    static const Regex indented(R"((?:^(?:[ ]{4}|\t)[^\n]*\n?){2,})", Regex::AnchorsMatchLines);
    static const Regex span(R"(`([^`\n]+)`)");

    QString said = fenced.replaced(text, [&](const Regex::Match& match) -> QString {
        const QString language = text.mid(match[1].at, match[1].length);
        return language.isEmpty() ? " Code block. " : " " + language.left(1).toUpper() + language.mid(1) + " code block. ";
    });
    said = indented.replaced(said, QString(" Code block. "));
    return span.replaced(
        said, [&](const Regex::Match& match) { return Markdown::spokenCode(said.mid(match[1].at, match[1].length)); });
}

}

QString Markdown::plain(const QString& text)
{
    struct Replacement {
        Regex pattern;
        QString by;
    };
    const auto replace = [](const char* pattern, const char* by) {
        return Replacement { Regex(pattern, Regex::DotMatchesLines | Regex::AnchorsMatchLines), by };
    };
    static const std::vector<Replacement> replacements {
        replace(R"(!\[([^\]]*)\]\([^)]*\))", "$1"),
        replace(R"(\[([^\]]*)\]\([^)]*\))", "$1"),
        replace(R"(^\s{0,3}#{1,6}\s+)", ""),
        replace(R"(^\s{0,3}>\s?)", ""),
        replace(R"(^\s*([-*+•]|\d+[.)])\s+)", ""),
        replace(R"(^\s*([-*_])\s*\1\s*\1[-*_\s]*$)", " "),
        replace(R"(~~([^~]*)~~)", "$1"),
        replace(R"((\*\*|__)(.*?)\1)", "$2"),
        replace(R"((\*|_)(?=\S)(.*?)(?<=\S)\1)", "$2"),
        replace(R"(<[^>]+>)", " "),
        replace(R"(https?://\S+)", " link "),
        replace(R"(\|)", " "),
        replace(R"([*`#]+)", " "),
        replace(R"([ \t]{2,})", " "),
        replace(R"(\n{3,})", "\n\n"),
    };
    QString plain = withoutCode(text);
    for (const auto& [pattern, by] : replacements)
        plain = pattern.replaced(plain, by);
    return plain.replace(QChar::Nbsp, u' ').trimmed();
}
