#pragma once

#include <optional>

#include <QStringList>

// What stands on the command line after the program's name. Only whole arguments count, at their first place.
class Arguments {
public:
    explicit Arguments(const QStringList& arguments)
        : m_arguments(arguments)
    {
    }

    const QStringList& all() const { return m_arguments; }

    bool has(const QString& flag) const { return m_arguments.contains(flag); }

    // The argument `place` places after the flag.
    std::optional<QString> value(const QString& flag, int place = 1) const
    {
        const qsizetype at = m_arguments.indexOf(flag);
        return at < 0 || at + place >= m_arguments.size() ? std::nullopt : std::optional(m_arguments[at + place]);
    }

    // The argument `place` places after the flag, unless it is a flag itself.
    std::optional<QString> text(const QString& flag, int place = 1) const
    {
        const std::optional<QString> next = value(flag, place);
        return next && next->startsWith("--") ? std::nullopt : next;
    }

    // The argument after the flag, if it is a decimal number.
    std::optional<double> number(const QString& flag) const
    {
        bool isNumber = false;
        const double found = value(flag).value_or(QString()).toDouble(&isNumber);
        return isNumber && qIsFinite(found) ? std::optional(found) : std::nullopt;
    }

    // The text after "key=" of the first argument that begins so.
    std::optional<QString> option(const QString& key) const
    {
        for (const QString& argument : m_arguments)
            if (argument.startsWith(key + '='))
                return argument.mid(key.size() + 1);
        return std::nullopt;
    }

private:
    const QStringList m_arguments;
};
