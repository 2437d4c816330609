#include <QTemporaryDir>

#include "foundation/History.h"
#include "platform/system/Defaults.h"
#include "platform/system/SavedFiles.h"
#include "platform/tasks/Notifications.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;
namespace savedFiles = platform::savedFiles;

namespace {

QStringList texts(const HistoryStore& history)
{
    QStringList texts;
    for (const HistoryItem& item : history.items())
        texts += item.text;
    return texts;
}

void keptAndCleared(const QString& file)
{
    HistoryStore history(file, 3);
    int told = 0;
    const auto observation = platform::observe(
        HistoryStore::kDidChange, [&] { ++told; }, &history);
    for (const char* text : { "one", "two", " ", "three", "four", " two " })
        history.add(text);
    const QStringList newest { "two", "four", "three" };
    check("a history keeps the newest texts, each once", texts(history) == newest,
        [&] { return texts(history).join(", "); });
    savedFiles::finish();
    check("and has them at the next start", texts(HistoryStore(file, 3)) == newest);

    told = 0;
    history.clear();
    savedFiles::finish();
    check("clearing empties it and says so", history.items().empty() && told == 1);
    check("and leaves no text on the disk", savedFiles::read(file) == "[]");
}

void damagedFilesAreKept(const QString& folder)
{
    const QByteArray cut = R"([{"text": "what I said)";
    savedFiles::write(folder + "/history", cut);
    HistoryStore(folder + "/history", 3).add("new");
    check("a damaged history is kept aside", savedFiles::read(folder + "/history.damaged") == cut);

    savedFiles::write(folder + "/defaults", cut);
    platform::Defaults(folder + "/defaults", {}).set("key", 1);
    check("and so are damaged defaults", savedFiles::read(folder + "/defaults.damaged") == cut);
    savedFiles::finish();
}

}

void Suites::histories()
{
    const QTemporaryDir folder;
    keptAndCleared(folder.filePath("readings.json"));
    damagedFilesAreKept(folder.path());
}
