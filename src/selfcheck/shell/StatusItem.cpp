/*
 * Checks what the menu bar shows of the app's state: the icon with its badges, the rows on
 * permission and shortcuts, the item that redoes a dictation, and the alert behind the "!". Icons
 * are drawn to images and judged by counting pixels, while rows and titles are compared with texts
 * built from the same translations and default keys. The icons are made once and shared by the two
 * functions that look at pixels. The other functions set up their own state.
 */
#include <algorithm>

#include <QMenu>

#include "foundation/keys/EventTapThread.h"
#include "foundation/text/L10n.h"
#include "foundation/text/Numbers.h"
#include "panel/glow/HaloWindow.h"
#include "panel/look/MenuBarIcon.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"
#include "shell/status/AccessibilityAlert.h"
#include "shell/status/StatusMenu.h"

using UnitTests::check;

namespace {

constexpr int kScale = 4;     // pixels a point
// Alpha runs from 0 to 255, so a pixel counts as inked when it is more than half covered.
constexpr int kInked = 128;
// In steps of alpha: room for edges that are smoothed or rounded a little differently.
constexpr int kTolerance = 16;

// The plain icon is made without arguments, and the checks expect it to be as high as the badged
// one of size 18.
struct Icons {
    MenuBarIcon plain;
    MenuBarIcon badged { 18, MenuBarState::Idle, true };
    MenuBarIcon clipboard { 18, MenuBarState::Idle, false, true };
    MenuBarIcon both { 18, MenuBarState::Idle, true, true };
    MenuBarIcon listening { 18, MenuBarState::Listening };
    MenuBarIcon processing { 18, MenuBarState::Processing };
};

bool isSame(const MenuBarIcon& one, const MenuBarIcon& other)
{
    // The pixels alone would not do: an icon that the tray colours and one that keeps its own
    // colours can have the same image.
    return one.isTemplate() == other.isTemplate() && one.image(kScale) == other.image(kScale);
}

QImage alphaMap(const MenuBarIcon& icon)
{
    // One byte a pixel, so a scan line can be indexed by x directly.
    return icon.image(kScale).convertToFormat(QImage::Format_Alpha8);
}

template <typename Holds> int pixels(const QRect& area, Holds holds)
{
    int count = 0;
    // The bottom and right of a QRect are its last row and column, hence <=. An empty area gives
    // 0.
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (int x = area.left(); x <= area.right(); ++x)
            count += holds(x, y);
    return count;
}

int orange(const MenuBarIcon& icon, Appearance appearance)
{
    // Drawn with black ink, which has no red and so is not counted. The bound on alpha leaves out
    // the soft edge of the dot.
    const QImage image = icon.image(kScale, Qt::black, appearance);
    return pixels(image.rect(), [&](int x, int y) {
        const QColor color = image.pixelColor(x, y);
        return color.alphaF() > 0.9 && color.redF() > 0.85 && color.greenF() > 0.35 && color.greenF() < 0.75
            && color.blueF() < 0.25;
    });
}

void signs(const Icons& icons)
{
    check("badged status icon still takes the tray's colour", icons.badged.isTemplate());
    check("badged status icon keeps the height, widened for the badge",
        icons.badged.size().height() == icons.plain.size().height()
            && icons.plain.size().width() < icons.badged.size().width());
    check("listening icon ignores the badge", isSame(MenuBarIcon(18, MenuBarState::Listening, true), icons.listening));

    const QImage plain = alphaMap(icons.plain);
    const QImage badged = alphaMap(icons.badged);
    const auto alpha = [](const QImage& map, int x, int y) { return int(map.constScanLine(y)[x]); };
    // Both images are read at the same x and y, so the quote pair has to stay in its place when
    // the icon gets wider. An inked pixel may lose up to 16: from 255 down to 239 passes, 238 is
    // counted as cut.
    const int cut = pixels(plain.rect(), [&](int x, int y) {
        return alpha(plain, x, y) > kInked && alpha(badged, x, y) < alpha(plain, x, y) - kTolerance;
    });
    check("the update badge's knockout leaves the quote pair whole", cut == 0,
        [&] { return QString("%1 pixels cut").arg(cut); });
    // This pixel lies in the middle of the 41 by 40 pixels at the top right, which the next check
    // counts. A circle without the arrow would be opaque here.
    const int arrow = alpha(badged, badged.width() - 21, 20);
    check("the update badge's arrow is cut out of its circle", arrow < 64,
        [&] { return QString("alpha %1").arg(arrow); });
    // A circle 40 pixels wide covers about 1257 pixels. A mere ring would stay below 800, while a
    // filled one with the arrow cut out has room to pass.
    const int inked =
        pixels({ badged.width() - 41, 0, 41, 40 }, [&](int x, int y) { return alpha(badged, x, y) > kInked; });
    check("the update badge draws a filled circle", inked > 800, [&] { return QString("%1 inked").arg(inked); });

    const int dot = orange(icons.clipboard, Appearance::Light);
    check("the clipboard state draws an orange dot", dot > 100, [&] { return QString("%1 px").arg(dot); });
    check("the clipboard dot is orange in a dark tray too", orange(icons.clipboard, Appearance::Dark) > 100);
    check("the update badge is not orange", orange(icons.badged, Appearance::Light) == 0);
    // An icon with orange in it must not be a template, or the tray would paint over the colour.
    check("the clipboard icon is not the update badge",
        !isSame(icons.clipboard, icons.badged) && !icons.clipboard.isTemplate());
    check("the clipboard icon has the badge's width", icons.clipboard.size() == icons.badged.size());
    // Not a mixture of the two: the icon with both flags must be pixel for pixel the one with the
    // clipboard flag alone.
    check("the \"!\" wins when both apply", isSame(icons.both, icons.clipboard));
    check("listening ignores the clipboard alert",
        isSame(MenuBarIcon(18, MenuBarState::Listening, false, true), icons.listening));
}

void working(const Icons& icons)
{
    const QImage listening = alphaMap(icons.listening);
    const QImage processing = alphaMap(icons.processing);
    check("the processing icon differs from the plain one", processing != alphaMap(icons.plain));
    check("the processing icon differs from the listening one", processing != listening);
    const int off = pixels(listening.rect(), [&](int x, int y) {
        // Halving drops the remainder, so 255 gives 127 and the processing icon may have 111 to
        // 143 there. Where the listening icon is clear, at most 16 is allowed, so a pair that was
        // filled in is noticed.
        return std::abs(processing.constScanLine(y)[x] - listening.constScanLine(y)[x] / 2) > kTolerance;
    });
    check("the processing icon is the listening tile at half strength, the pair cut out whole", off == 0,
        [&] { return QString("%1 pixels off").arg(off); });
    // The two must be at least 0.1 apart, so that being merely a shade dimmer is not enough.
    check("the working halo is dimmer than quiet listening",
        HaloWindow::kWorkingOpacity <= HaloWindow::opacity(0) - 0.1, [] {
            return QString("working %1, quiet listening %2")
                .arg(HaloWindow::kWorkingOpacity)
                .arg(HaloWindow::opacity(0));
        });
    check("the processing icon ignores the badge",
        isSame(MenuBarIcon(18, MenuBarState::Processing, true), icons.processing));
}

void accessibilityRow()
{
    MenuItem item = StatusMenu::accessibilityItem({ "grantAccessibility", [] {} });
    MenuItem separator = MenuItem::separator();
    // Item and separator are changed together: a separator left behind would be a line with
    // nothing above or below it to divide. The missing case comes first, then the same two are
    // hidden again.
    StatusMenu::showAccessibilityRow(item, separator, false);
    check("the Accessibility row shows when it is missing", !item.hidden && !separator.hidden);
    StatusMenu::showAccessibilityRow(item, separator, true);
    check("the Accessibility row hides when granted", item.hidden && separator.hidden);
    // An image with colour in it, unlike the rest of the text, so a grey "!" fails.
    check("the Accessibility row has the \"!\" image", !item.image.isNull() && !item.image.isGrayscale());
    check(
        "the Accessibility row's action is the grant action", item.action && item.action->name == "grantAccessibility");
    check("the Accessibility row's title", item.title == L("Accessibility permission missing"));
}

// The rest stays at the defaults, the keys among them. That is why the labels expected below can
// be taken from a plain Prefs().
Prefs withKeys(bool separate, bool toggle = false)
{
    Prefs prefs;
    prefs.separateShortcuts = separate;
    prefs.toggleDictation = toggle;
    return prefs;
}

void stateRows()
{
    const StatusMenu::StatusRows warm { L("Dictation warm"), L("Reading warm") };
    // All four pairs of armed and separate: what is wrong is told by the badge and its own row,
    // and must not creep into these rows under any of them.
    for (const bool armed : { true, false })
        for (const bool separate : { true, false }) {
            const auto rows = StatusMenu::statusRows(warm, armed, true, withKeys(separate));
            for (const QString& row : { rows.dictation, rows.reading })
                check(QString("the status rows have no clipboard message (armed %1, separate %2)")
                          .arg(truth(armed), truth(separate)),
                    !row.contains("clipboard") && !row.contains(L("Accessibility permission missing")),
                    [&] { return row; });
        }

    const QString voiceKey = Prefs().voiceKey.displayLabel();
    const QString readShortcut = Prefs().readShortcut.displayLabel();
    const StatusMenu::StatusRows ready { L("Dictation ready"), L("Reading idle") };
    struct Case {
        const char* name;
        StatusMenu::StatusRows words;
        bool armed;
        Prefs prefs;
        // Left empty where the case says nothing about that row.
        std::optional<QString> dictation, reading;
    };
    const Case cases[] = {
        { "one key: dictation holds it", warm, true, withKeys(false), warm.dictation + " · " + L("Hold %@", voiceKey),
            {} },
        { "one key: reading double-taps it", warm, true, withKeys(false), {},
            warm.reading + " · " + L("2× %@", voiceKey) },
        { "toggle: dictation presses it, the state word kept", ready, true, withKeys(false, true),
            ready.dictation + " · " + L("Press %@", voiceKey), {} },
        { "separate shortcuts: reading names the read shortcut", warm, true, withKeys(true), {},
            warm.reading + " · " + readShortcut },
        { "separate shortcuts: dictation holds the voice key", warm, true, withKeys(true),
            warm.dictation + " · " + L("Hold %@", voiceKey), {} },
        { "no voice key without Accessibility: the state words alone", warm, false, withKeys(false, true),
            warm.dictation, warm.reading },
    };
    // An empty expectation is replaced by the row itself and so agrees with it. "One key: reading
    // double-taps it" thus checks only the reading row.
    for (const auto& [name, words, armed, prefs, dictation, reading] : cases) {
        const auto rows = StatusMenu::statusRows(words, armed, true, prefs);
        check(name,
            rows.dictation == dictation.value_or(rows.dictation) && rows.reading == reading.value_or(rows.reading),
            [&] { return rows.dictation + ", " + rows.reading; });
    }
    const auto rows = StatusMenu::statusRows(warm, true, true, withKeys(false));
    check("the hint names the voice key as Settings does",
        rows.dictation.endsWith(voiceKey) && rows.reading.endsWith(voiceKey));
}

void redoTitles()
{
    const QString hint = L("3× %@", Prefs().voiceKey.displayLabel());
    check("redo hint: 3× the voice key", StatusMenu::redoHint(withKeys(false)) == hint);
    check(
        "redo hint: separate shortcuts, hold to talk, still triple-taps", StatusMenu::redoHint(withKeys(true)) == hint);
    // Of the three settings tried here this is the one without a hint, which the menu must then
    // leave out.
    check("redo hint: none for separate shortcuts in toggle mode (no triple-tap)",
        !StatusMenu::redoHint(withKeys(true, true)));

    const AttributedText title = StatusMenu::redoTitle(hint, true);
    check("redo title: the item, then the hint", title.text() == L("Redo Last Dictation In") + "   " + hint,
        [&] { return title.text(); });
    // The last character belongs to the hint, whose colour differs from that of the item's words.
    check("redo title: the hint is grey", title.at(title.length() - 1).foreground == SystemColor::kSecondaryLabel);
    check(
        "redo title: no hint, the plain title", StatusMenu::redoTitle({}, true).text() == L("Redo Last Dictation In"));
}

void redoItem()
{
    // Collects the codes that the submenu entries hand over when they are triggered, in that
    // order.
    QStringList redone;
    const auto item = [&redone](const QStringList& languages, const std::optional<QString>& hint) {
        return StatusMenu::redoItem(languages, hint, [&redone](const QString& code) { redone += code; });
    };
    const MenuItem empty = item({}, "3×");
    check("redo item: shown with nothing to redo", !empty.hidden);
    check("redo item: disabled, with no submenu to open", !empty.enabled && empty.submenu.empty());
    // The first character stands for the item's own words. Disabled they have a grey of their own,
    // and enabled, as checked below, no colour at all, so that the menu's own applies.
    check("redo item: grey title and hint when disabled",
        empty.attributedTitle.at(0).foreground == SystemColor::kTertiaryLabel
            && empty.title == L("Redo Last Dictation In") + "   3×");

    const MenuItem full = item({ "ko", "ja" }, "3×");
    check("redo item: enabled with a take to redo", !full.hidden && full.enabled);
    check("redo item: the title's own words in the menu's colour when enabled", !full.attributedTitle.at(0).foreground);
    // A real menu is filled and its entries triggered, so the way from an entry to its language
    // code is checked and not only the number of entries.
    QMenu menu;
    StatusMenu::fill(menu, { full });
    for (const QMenu* submenu : menu.findChildren<QMenu*>())
        std::ranges::for_each(submenu->actions(), &QAction::trigger);
    check("redo item: one submenu entry per language, each carrying its code", redone == QStringList { "ko", "ja" });

    // The same menu is filled again and must end up with the one new item. The old submenu has to
    // be deleted at once, since findChild() would still find one that only waits for its deletion.
    StatusMenu::fill(menu, { item({}, {}) });
    check("redo item: the window passes — disabled again, the submenu gone",
        menu.actions().size() == 1 && !menu.actions().first()->isEnabled() && !menu.findChild<QMenu*>());
}

void alert()
{
    bool trusted = false;
    int changes = 0;
    // The alert asks the function for the permission, so changing trusted plays the user granting
    // or taking it away. The address of trusted also names the sender, and the post below carries
    // the same one.
    AccessibilityAlert alert([&] { return trusted; }, &trusted, [&] { ++changes; });
    alert.refresh();
    check("untrusted: the badge shows", alert.missing());
    check("untrusted: the badge shows without a waiting take", statusAlert(alert.missing(), false));
    trusted = true;
    alert.refresh();
    check("trust returns: the badge clears", !alert.missing() && !statusAlert(false, false));
    check("a waiting take still badges when trusted", statusAlert(false, true));
    trusted = false;
    // Earlier refreshes may have counted already, so only the difference is looked at.
    const int before = changes;
    // No refresh() is called here. The alert has to hear the post, ask for the permission anew and
    // report exactly one change.
    platform::post(kEventTapsDropped, &trusted);
    check("keys that are no longer heard refresh the icon", alert.missing() && changes == before + 1);

    // The two flags are the missing permission and the waiting take. Either one alone gives a text
    // of its own, and neither gives none, so an ordinary icon has no alert to show.
    check("tooltip: untrusted says so", statusAlertTooltip(true, false) == L("Accessibility permission missing"));
    check("tooltip: a waiting take says clipboard",
        statusAlertTooltip(false, true)
            == L("Accessibility permission missing — text copied to clipboard, paste with ⌘V"));
    check("tooltip: nothing wrong, nothing shown", !statusAlertTooltip(false, false));
}

}

void Suites::statusItem()
{
    const Icons icons;
    signs(icons);
    accessibilityRow();
    stateRows();
    redoTitles();
    redoItem();
    alert();
    working(icons);
}
