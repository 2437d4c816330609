/*
 * Checks when the reader scrolls to the spoken word, and that the choice survives in the settings.
 * The glyph and the stored field come first, then a FollowAlong object goes through a run of set,
 * userScrolled and wordMoved calls. wordMoved takes a callback that tells whether the word is on
 * screen, and returns whether to scroll. Each check starts from the state the one before it left,
 * so their order matters.
 */
#include "panel/reader/FollowAlong.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "foundation/settings/Prefs.h"
#include "panel/reader/ControlBar.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// Only its shape counts; the colour comes from where it is drawn.
bool isTemplate(const QImage& glyph)
{
    // One pixel with any red, green or blue in it is enough to fail; alpha is not looked at.
    for (int y = 0; y < glyph.height(); ++y)
        for (int x = 0; x < glyph.width(); ++x)
            if (const QRgb pixel = glyph.pixel(x, y); qRed(pixel) || qGreen(pixel) || qBlue(pixel))
                return false;
    // A null image has no rows, so the loop finds no fault with it and it has to be turned down
    // here.
    return !glyph.isNull();
}

bool storedFollowing(const QByteArray& json)
{
    return Prefs::fromJson(QJsonDocument::fromJson(json).object()).followAlong;
}

void glyphAndSetting()
{
    const QImage on = ControlBar::followGlyph(true);
    const QImage off = ControlBar::followGlyph(false);
    check("follow glyph takes the colour of its button", isTemplate(on) && isTemplate(off));
    check("follow glyph on and off differ", on != off);

    Prefs prefs;
    check("follow along is on by default", prefs.followAlong);
    check("settings without the field follow along", storedFollowing(R"({"speed": 1.2})"));
    prefs.followAlong = false;
    // False is the opposite of the default, so a field lost on the way would come back as true and
    // fail.
    check("follow along off survives a save and load", !storedFollowing(prefs.toJson()));
}

}

void Suites::followAlong()
{
    glyphAndSetting();
    const auto onScreen = [] { return true; };
    const auto offScreen = [] { return false; };

    FollowAlong follow;
    check("following scrolls to a word off screen", follow.wordMoved(offScreen));
    follow.set(false);
    check("off: the highlight moves, the view does not", !follow.wordMoved(offScreen));
    follow.userScrolled();
    check("off: scrolling does not count as looking away", !follow.scrolledAway);
    follow.set(true);
    check("turning it back on scrolls", follow.wordMoved(offScreen));
    follow.userScrolled();
    check("scrolled away: no scroll while the word is off screen", !follow.wordMoved(offScreen));
    check("scrolled away: the button shows paused", !follow.showsFollowing(false));
    check("scrolling with the word still on screen is not paused", follow.showsFollowing(true));
    // A visible word ends the pause. The next check proves it, since a word off screen scrolls
    // again.
    check("the word back on screen resumes following", follow.wordMoved(onScreen));
    check("resumed: follows off screen again", follow.wordMoved(offScreen));
    follow.userScrolled();
    // Following was already on here, so this call has to clear the pause even though the setting
    // does not change.
    follow.set(true);
    check("pressing the button resumes at once", !follow.scrolledAway && follow.wordMoved(offScreen));
    int asked = 0;
    // The callback counts its own calls, so a count still at zero means that wordMoved decided
    // without asking.
    follow.wordMoved([&] { return ++asked == 0; });
    check("visibility is not measured while following", asked == 0);

    FollowAlong replaced;
    replaced.set(false);
    // New content grants a single reveal even with following off, and the first wordMoved uses it
    // up.
    replaced.contentReplaced();
    check("new content reveals the first word once", replaced.wordMoved(offScreen));
    check("then off stays off", !replaced.wordMoved(offScreen));
}
