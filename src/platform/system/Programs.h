#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include <QIcon>
#include <QString>

#include <sys/types.h>

namespace platform {

struct FrontWindow;

// An installed program: one desktop entry.
struct Program {
    QString id;     // "org.gnome.TextEditor"; of a program that is packaged under several, the one that its maker uses
    QString file;     // of the entry
    QString name {};
    QString windowClass {};     // as the entry announces it
    QString executable {};     // with links resolved; empty when the entry hands something to a launcher or interpreter
    QString folder {};     // of the executable; empty when other programs share it

    bool operator==(const Program&) const = default;
};

// The list is read at the first question and again after something was installed or removed. Any thread, except `icon`.
namespace programs {

std::vector<Program> all();

std::optional<Program> withId(const QString& id);
std::optional<Program> at(const QString& file);

// The one that the window's application id, its class or its process's executable names.
std::optional<Program> ofWindow(const FrontWindow& window);

// Its id; the window's class stands for that of a program without an entry.
QString idOf(const FrontWindow& window);

// Those whose executable this is or in whose own folder it lies, the innermost first.
std::vector<Program> around(const QString& executable, const std::vector<Program>& among = all());

// The one that opens the URL's scheme.
std::optional<Program> handler(const QString& url);

// The keys of one group of an entry with their values as written; none when the text is no entry or lacks the group.
std::optional<std::map<QString, QString>> group(const QByteArray& entry, const QString& name);

// A null icon when the entry names none that is there.
QIcon icon(const QString& file);

// Called later, on the main thread, with the reason when the program could not be started.
using Started = std::function<void(const std::optional<QString>& failure)>;

// Hands the URL to that very program, as one argument. Without `activates` it is asked to leave the keyboard where it is.
void open(const QString& url, const QString& file, bool activates, Started done);
void launch(const QString& file, Started done);

}

}
