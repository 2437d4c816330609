/*
 * Checks the overlay panel and its reading text view from outside, through window frames, a
 * painted picture and a synthetic mouse press. One suite follows a word from parsed Markdown to
 * its highlight, back to a character index on a click, and through scrolling. Another covers text
 * width, the enlarged state and the size button's face. The last switches a live panel between
 * Home and Reading while a local map stands in for the remembered frames; the mode has to be set
 * before the frame there, because a frame change is filed under the current mode.
 */
#include <map>

#include <QCoreApplication>
#include <QMouseEvent>

#include "foundation/BrandColors.h"
#include "panel/look/Symbols.h"
#include "panel/reader/ReadingTextView.h"
#include "panel/window/OverlayPanel.h"
#include "panel/window/WindowPicture.h"
#include "platform/desktop/Desktop.h"
#include "platform/tasks/MainLoop.h"
#include "reading/markdown/Markdown.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;
using UnitTests::described;

namespace {

using Mode = OverlayPanel::Mode;

void textWidth()
{
    // The same view is laid out at 600 and then at 400, so a text width that does not follow a
    // shrinking scroll view fails the second check. A difference below 1 passes.
    ReadingTextView text;
    const auto fits = [&](int width) {
        text.resize(width, 200);
        WindowPicture::layOut(text);
        return std::abs(text.textWidth() - text.viewport()->width()) < 1;
    };
    const auto widths = [&] {
        return QString("text %1 pt, content %2 pt").arg(text.textWidth()).arg(text.viewport()->width());
    };
    check("the reader's text view is as wide as the scroll view's content", fits(600), widths);
    check("the reader's text view tracks its scroll view's width", fits(400), widths);
}

void sizes()
{
    struct Case {
        const char* name;
        QSizeF size;
        QSizeF screen;
        bool enlarged;
    };
    // 1036.8 by 717.5 is 72% of the width and 82% of the height of a 1440 by 875 screen, and the
    // trimmed case is 95% of that on both sides. On 2560 by 1415 the same size is about 40% by
    // 51%, so the answer must depend on the screen, too.
    const Case cases[] = {
        { "a default reader is not enlarged", { 760, 300 }, { 1440, 875 }, false },
        { "an enlarged reader is enlarged", { 1036.8, 717.5 }, { 1440, 875 }, true },
        { "a slightly trimmed enlarged reader is still enlarged", { 984.96, 681.625 }, { 1440, 875 }, true },
        { "wide but short is not enlarged", { 1036.8, 300 }, { 1440, 875 }, false },
        { "the same size on a far bigger screen is not enlarged", { 1036.8, 717.5 }, { 2560, 1415 }, false },
    };
    for (const auto& [name, size, screen, enlarged] : cases)
        check(name, OverlayPanel::isEnlarged(size, screen) == enlarged);
}

void sizeButton()
{
    const ControlBar::Face compact = OverlayPanel::sizeButtonFace(false);
    const ControlBar::Face enlarged = OverlayPanel::sizeButtonFace(true);
    check("compact panel offers Enlarge",
        compact.symbol == "arrow.up.left.and.arrow.down.right" && compact.label == "Enlarge");
    check("enlarged panel offers Shrink",
        enlarged.symbol == "arrow.down.right.and.arrow.up.left" && enlarged.label == "Shrink");
    for (const QString& symbol : { compact.symbol, enlarged.symbol })
        check("size button symbol " + symbol + " exists", Symbol { symbol }.exists());
}

// Where the view is painted in the colour of the lit word.
QRect litPlace(ReadingTextView& view)
{
    // Unites the pixels of exactly the highlight colour, so blended edge pixels do not count.
    // Dividing by kScale turns picture pixels into the view's coordinates. Without a match the
    // result is an empty rectangle at the origin.
    const QImage picture = WindowPicture::image(view);
    const QRgb lit = kHighlightBG.resolved(Appearance::Light).rgb();
    QRect place;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (picture.pixel(x, y) == lit)
                place |= QRect(x, y, 1, 1);
    return { place.topLeft() / WindowPicture::kScale, place.size() / WindowPicture::kScale };
}

void click(ReadingTextView& view, const QPointF& point)
{
    // No release follows, so the seek has to come from the press. sendEvent delivers before it
    // returns, and the caller can use the result on its next line.
    QMouseEvent press(QEvent::MouseButtonPress, point, point, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(view.viewport(), &press);
}

}

// What is lit, what is clicked and what is scrolled to are the same characters.
void Suites::readingView()
{
    QString text = "| A | B |\n|---|---|\n| one | two |\n\n👩‍👩‍👧 and after it\n\n";
    for (int paragraph = 0; paragraph < 100; ++paragraph)
        text += "One more paragraph.\n\n";
    const AttributedText shown = Markdown::parse(text + "The end.", true).display;
    // Both ranges count UTF-16 units of the displayed text, not of the Markdown source; the family
    // emoji alone takes 8. The text ends in "end.", so 3 units from length - 4 are that word
    // without its full stop.
    const TextRange after { shown.text().indexOf("after"), 5 };
    const TextRange end { shown.length() - 4, 3 };

    OverlayPanel panel;
    ReadingTextView& view = panel.textView();
    panel.setContent(shown);
    WindowPicture::layOut(panel);
    panel.highlight(after);
    // -1 lies in no range, so a click that does not reach onSeekChar fails the check.
    qsizetype clicked = -1;
    panel.onSeekChar = [&](qsizetype index) { clicked = index; };
    const QRect lit = litPlace(view);
    click(view, lit.center());
    check("a click on the lit word seeks to it, past a table and an emoji", after.contains(clicked), [&] {
        return QString("index %1 at %2 for {%3, %4}").arg(clicked).arg(described(lit)).arg(after.at).arg(after.length);
    });

    panel.highlight(end);
    check("a word far down the text is scrolled into view", view.isOnScreen(end) && !view.isOnScreen(after));
    panel.setFollowing(false);
    panel.highlight(after);
    check("with following off the view stays where it is", view.isOnScreen(end) && !view.isOnScreen(after));
    // No new highlight is set here: the panel has to scroll to the word it was given while
    // following was off.
    panel.setFollowing(true);
    check("turning following on scrolls back at once", view.isOnScreen(after));
}

void Suites::panelSizeButton()
{
    textWidth();
    sizes();
    sizeButton();
}

// A reading hands the Home card back where it was, however it was opened and left.
void Suites::readerReturnsHome()
{
    OverlayPanel panel;
    const std::optional<QRectF> screen = panel.visibleScreen();
    if (!screen)
        return;
    const QRectF card(screen->left() + 120, screen->bottom() - 420, 360, 300);
    const QPointF elsewhere = screen->topLeft() + QPointF(10, 10);
    std::map<Mode, QRectF> frames {
        { Mode::Home, card },
        { Mode::Reading, { screen->topLeft() + QPointF(40, 40), QSizeF(760, 300) } },
    };
    panel.setWindowOpacity(0);
    panel.savedFrame = [&](Mode mode) { return frames[mode]; };
    panel.onModeFrameChange = [&](Mode mode, const QRectF& frame) { frames[mode] = frame; };
    // Files the frame under the mode of that moment. Were the reader moved before the switch to
    // Reading, its place would overwrite the card's.
    panel.onFrameChange = [&](const QRectF& frame) { frames[panel.mode()] = frame; };
    panel.onClose = [&] { panel.setMode(Mode::Home, false); };

    const auto showCard = [&] {
        panel.setMode(Mode::Home, false);
        panel.setFrame(card);
        panel.orderFront(true);
        platform::turnUntil([&] { return panel.isActiveWindow(); }, 5);
    };
    // Moves the reader away from the card once the mode has changed, so a panel that merely stays
    // where it is cannot pass as handed back.
    const auto read = [&] {
        panel.setMode(Mode::Reading, false);
        panel.orderFront(false);
        panel.setFrame({ elsewhere, panel.frame().size() });
    };
    const auto place = [&] { return described(panel.frame()) + ", saved " + described(frames[Mode::Home]); };
    // Compares the saved frame as well as the real one, since either could go wrong alone.
    const auto isBack = [&] {
        return panel.mode() == Mode::Home && panel.frame() == card && frames[Mode::Home] == card;
    };

    showCard();
    read();
    panel.dismiss();
    check("Esc on a reader opened over the home card leaves the card up",
        panel.isVisible() && panel.mode() == Mode::Home);
    check("…at the frame the card had before the read", isBack(), place);

    showCard();
    read();
    panel.performClose();
    check("the reader's close button hands back the card too", panel.isVisible() && isBack(), place);

    // A second window takes the keyboard before the read begins, so the card is visible but not
    // active. That difference alone decides whether Esc leaves the card up or hides it.
    QWidget other;
    showCard();
    platform::desktop::bringForward(other, true);
    platform::turnUntil([&] { return other.isActiveWindow(); }, 5);
    read();
    panel.dismiss();
    check("Esc on a reader opened while another window had the keyboard hides the card", !panel.isVisible());

    read();
    panel.dismiss();
    check("Esc on a reader opened from nothing hides the window", !panel.isVisible() && panel.mode() == Mode::Home);
    check("…without moving the card's remembered frame", isBack(), place);
    // Emptied so that a later close of the panel cannot run the lambda and switch modes again.
    panel.onClose = {};
}
