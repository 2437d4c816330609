/*
 * Gives made-up update feeds to the parser and lets an installation fail, to see that the right
 * version is offered and that old files survive. Feed texts are put together from small item
 * strings, parsed for the "beta" channel and reduced to one word: a version, "none" or "failure".
 * The swap runs in a temporary folder.
 */
#include <QDir>
#include <QTemporaryDir>

#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/updates/Installation.h"

using UnitTests::check;

namespace {

// `more` adds attributes to the enclosure. The prefix u is bound in feed(), so an item makes sense
// only inside one.
QByteArray item(const QByteArray& version, const QByteArray& more = {}, const QByteArray& url = "https://example.org/a")
{
    return "<item><enclosure length='9' u:edSignature='x' url='" + url + "' u:version='" + version + "' " + more
        + "/></item>";
}

QByteArray feed(const QByteArray& items)
{
    return "<rss xmlns:u='urn:any'><channel>" + items + "</channel></rss>";
}

void newestOfFeed()
{
    struct Case {
        const char* name;
        QByteArray feed;
        QString expected;
    };
    // Versions compare part by part as numbers, so 1.10 beats 1.9. Bad items are skipped while a
    // good one remains; if all are bad that is a failure, unlike a feed with no items. Chopping
    // four characters leaves "</" at the end.
    const Case cases[] = {
        { "the highest version wins", feed(item("1.9") + item("1.10") + item("1.2")), "1.10" },
        { "our channel counts, another does not",
            feed(item("1") + item("2", "u:channel='beta'") + item("3", "u:channel='nightly'")), "2" },
        { "the short version is the one to show", feed(item("100", "u:shortVersion='2.0 beta'")), "2.0 beta" },
        { "but no message in its place", feed(item("2", "u:shortVersion='Call us: 555'")), "2" },
        { "a bad item is passed over", feed(item("new") + item("3", {}, "file:///etc/passwd") + item("2")), "2" },
        { "a feed without items has no update", feed({}), "none" },
        { "a feed of bad items is a failure", feed(item("new")), "failure" },
        { "a cut feed is a failure", feed(item("2")).chopped(4), "failure" },
        { "a web page is a failure", "<html></html>", "failure" },
        { "nothing is a failure", {}, "failure" },
    };
    for (const auto& [name, text, expected] : cases) {
        const UpdateFeed::Newest newest = UpdateFeed::newest(text, "beta");
        // Null means the failure alternative; an empty optional means the feed was read but offers
        // nothing.
        const auto* found = std::get_if<std::optional<UpdateItem>>(&newest);
        const QString outcome = !found ? "failure" : *found ? (*found)->display : "none";
        check(QString("update feed: ") + name, outcome == expected, [&] { return outcome; });
    }
}

void failedSwap()
{
    const QTemporaryDir folder;
    const QDir prefix(folder.path());
    // mkpath creates directories, so even bin/quorvane is a folder here, and the update folder
    // holds nothing but `new`.
    for (const char* path : { "bin/quorvane", "share/quorvane/old", "share/.quorvane-update/new" })
        prefix.mkpath(path);
    const std::optional<UpdateFailure> failure = Installation(prefix.path()).swap();
    check("when the program cannot be swapped, the old files are put back",
        failure && failure->detail.contains("bin/quorvane") && prefix.exists("share/quorvane/old"));
}

}

void Suites::updater()
{
    newestOfFeed();
    failedSwap();
}
