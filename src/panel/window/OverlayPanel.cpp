/*
 * Switches one window between a Home view and a reading view, passing state down and user actions
 * up. setMode() swaps content, title, level and frame together; frameFor() picks the frame from
 * savedFrame, the current place or a default. AppWindow reports frames to frameChanged(), which
 * sets the size button and tells the owner. For reading, the setters light a word and a sentence
 * in m_text, while m_follow holds whether the view keeps up with them and showFollowing() brings
 * that to the bar.
 */
#include "panel/window/OverlayPanel.h"

#include <algorithm>
#include <memory>

#include <QAbstractButton>
#include <QGridLayout>
#include <QKeyEvent>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Label.h"
#include "panel/home/HomeView.h"
#include "panel/look/Paper.h"
#include "panel/reader/BusyBanner.h"
#include "panel/reader/ReadingTextView.h"
#include "panel/voices/VoicePickerButton.h"
#include "panel/window/SpacePlacement.h"
#include "platform/desktop/Desktop.h"
#include "platform/desktop/FrontWindow.h"

namespace {

constexpr QSizeF kHomeSize(360, 300);
constexpr QSizeF kReadingSize(760, 300);
constexpr double kLeastHomeHeight = 240;
constexpr double kFirstTop = 0.18;     // of the screen, above a panel shown for the first time
constexpr QSizeF kEnlarged(0.72, 0.82);     // of the screen
constexpr double kNearlyEnlarged = 0.9;
constexpr int kBannerTop = 28;
constexpr int kTextToBar = 10;
constexpr int kLeastText = 80;     // high, or there is nothing to read

QSizeF sizeOf(OverlayPanel::Mode mode)
{
    return mode == OverlayPanel::Mode::Home ? kHomeSize : kReadingSize;
}

QSizeF enlarged(const QSizeF& screen)
{
    return { screen.width() * kEnlarged.width(), screen.height() * kEnlarged.height() };
}

// Frames count upwards, so their `bottom()` is the top edge.
QRectF belowTopLeft(const QRectF& frame, const QSizeF& size)
{
    return { frame.left(), frame.bottom() - size.height(), size.width(), size.height() };
}

}

OverlayPanel::OverlayPanel()
{
    platform::passOver(*this);
    setWindowTitle("Quorvane");
    setTitleShown(false);
    setBackground(Paper::background);
    setLevel(Level::Floating);
    setBehavior(OnAllDesktops | BesideFullScreen);
    buildViews();
    setContentView(m_reading, true);
    setFrame(frameFor(Mode::Reading, false));
    m_reading->setFocus();

    // Closing the reading is a dismissal: dismiss() tells onClose and the close is refused.
    // Closing Home is let through and onClosed tells it, so either way the owner hears once.
    shouldClose = [this] {
        if (m_mode == Mode::Home)
            return true;
        dismiss();
        return false;
    };
    onClosed = [this] { tell(onClose); };
    onFrame = [this](const QRectF& frame) { frameChanged(frame); };
    updateSizeButton();
}

void OverlayPanel::relocalize()
{
    // The old views live until the end of this method, because setContentView() still hides the
    // one it replaces.
    const std::unique_ptr<QWidget> oldHome(m_home), oldReading(m_reading);
    buildViews();
    setContentView(m_mode == Mode::Home ? static_cast<QWidget*>(m_home) : m_reading, true);
    contentView()->setFocus();
    updateSizeButton();
}

void OverlayPanel::buildViews()
{
    m_home = new HomeView(this);
    m_home->setFill(std::nullopt);     // the window's own ground has its corners and its edge
    m_home->hide();
    buildReading();
    // The new bar has not been told anything; forgetting the last state makes showFollowing() tell
    // it even if nothing has changed.
    m_shownFollowing.reset();
    showFollowing();
}

void OverlayPanel::buildReading()
{
    m_reading = new QWidget(this);
    m_reading->hide();
    m_text = new ReadingTextView;
    m_bar = new ControlBar(*this, m_reading);
    m_busy = new BusyBanner(m_reading);
    m_status = new Label({}, { .size = 12 }, SystemColor::kSecondaryLabel, m_reading);

    // The status has the title band: in the bar it would be cut, or widen the window.
    m_status->setYields(true);
    auto* band = new QHBoxLayout;
    band->setContentsMargins(8, 0, 24, 0);
    band->addWidget(m_status);

    // The banner lies over the text, in a row of its own.
    auto* grid = new QGridLayout(m_reading);
    grid->setContentsMargins(16, 0, 16, 14);
    grid->setVerticalSpacing(0);
    grid->addLayout(band, 0, 0);
    grid->setRowMinimumHeight(0, kTitleBand);
    // The text spans rows 1 and 2 and the banner sits at the top of row 2, so it hangs 28 below
    // the top of the text.
    grid->addWidget(m_text, 1, 0, 2, 1);
    grid->setRowMinimumHeight(1, kBannerTop);
    grid->addWidget(m_busy, 2, 0, Qt::AlignTop | Qt::AlignHCenter);
    grid->setRowStretch(2, 1);
    grid->setRowMinimumHeight(3, kTextToBar);
    grid->addWidget(m_bar, 4, 0);
    m_text->setMinimumHeight(kLeastText);
    // The text got its parent only when the grid took it in, which put it above the banner.
    m_busy->raise();
    m_reading->setFocusProxy(m_text);

    m_text->onClickChar = [this](qsizetype index) { tell(onSeekChar, index); };
    m_text->onUserScrolled = [this] {
        m_follow.userScrolled();
        showFollowing();
    };
    m_bar->onFollow = [this](bool on) { followToggled(on); };
    m_bar->onSize = [this] { toggleSize(); };
}

// Modes and sizes

void OverlayPanel::setMode(Mode mode, bool animated)
{
    const bool returnsToCard = mode == Mode::Home && m_homeUnderneath;
    // Set before the early return: Reading asked for again keeps the flag while the window is
    // active and clears it otherwise. Going Home clears it too.
    m_homeUnderneath = mode == Mode::Reading && isActiveWindow() && (m_mode == Mode::Home || m_homeUnderneath);
    if (mode == m_mode)
        return;
    // Told while m_mode and the frame are still the old ones, so that the owner can keep the frame
    // before frameFor() asks for a saved one.
    tell(onModeFrameChange, m_mode, frame());

    const QRectF frame = frameFor(mode, returnsToCard);
    m_mode = mode;

    const bool home = mode == Mode::Home;
    setContentView(home ? static_cast<QWidget*>(m_home) : m_reading, true);
    setWindowTitle(home ? QStringLiteral("Quorvane") : L("Reading"));
    setLevel(home ? Level::Normal : Level::Floating);
    setBehavior(home ? 0 : BesideFullScreen);
    contentView()->setFocus();
    setResizable(false);     // the least size of what was shown must not hold the new frame up
    setFrame(frame, animated);
    setResizable(!home);
}

QRectF OverlayPanel::frameFor(Mode mode, bool returnsToCard) const
{
    const std::optional<QRectF> saved = savedFrame ? savedFrame(mode) : std::nullopt;
    // The saved place counts for a hidden window or a return to the card. Otherwise a visible
    // panel takes only the saved size and keeps its top left corner.
    if (saved && (returnsToCard || !isVisible()))
        return *saved;

    const QSizeF size = saved ? saved->size() : sizeOf(mode);
    if (isVisible())
        return clamped(belowTopLeft(frame(), size));
    const std::optional<QRectF> screen = mainScreen();
    if (!screen)
        return { QPointF(), size };
    // On a screen 900 high from 0, a height of 300 gives 900 - 300 - 162 = 438, with 162 free
    // above the panel.
    const double y = screen->bottom() - size.height() - kFirstTop * screen->height();
    return within(*screen, { QPointF(screen->center().x() - size.width() / 2, y), size });
}

void OverlayPanel::sizeHomeToFit()
{
    if (m_mode != Mode::Home)
        return;
    const double width = kHomeSize.width();
    const double height = std::max(kLeastHomeHeight, double(m_home->fittingHeight(int(width))));
    // On its way, frame() is the goal and the animation starts anew towards the corrected one;
    // else the new height is set at once.
    setFrame(clamped(belowTopLeft(frame(), { width, height })), isOnItsWay());
}

bool OverlayPanel::isEnlarged(const QSizeF& size, const QSizeF& screen)
{
    // On a screen of 1000 by 1000 this is 648 by 738, and both sides must reach it.
    const QSizeF least = enlarged(screen) * kNearlyEnlarged;
    return size.width() >= least.width() && size.height() >= least.height();
}

ControlBar::Face OverlayPanel::sizeButtonFace(bool enlarged)
{
    return enlarged ? ControlBar::Face { "arrow.down.right.and.arrow.up.left", L("Shrink") }
                    : ControlBar::Face { "arrow.up.left.and.arrow.down.right", L("Enlarge") };
}

void OverlayPanel::toggleSize()
{
    const QRectF screen = visibleScreen().value_or(frame());
    const QSizeF large = enlarged(screen.size());
    if (!isEnlarged(frame().size(), screen.size())) {
        m_compactFrame = frame();
        return setFrame({ screen.center() - QPointF(large.width() / 2, large.height() / 2), large }, true);
    }
    const std::optional<QRectF> compact = std::exchange(m_compactFrame, std::nullopt);
    // On a screen 1000 wide the limit is 648: a remembered frame 700 wide but low is not narrow
    // enough, so the standard size of the mode is taken, as it is with nothing remembered.
    const bool isCompact = compact && compact->width() < large.width() * kNearlyEnlarged;
    setFrame(clamped(isCompact ? *compact : belowTopLeft(frame(), sizeOf(m_mode))), true);
}

void OverlayPanel::frameChanged(const QRectF& frame)
{
    updateSizeButton();
    tell(onFrameChange, frame);
}

void OverlayPanel::updateSizeButton()
{
    const QSizeF screen = visibleScreen().value_or(frame()).size();
    // Through frame() this is the goal of an animation, so the button turns over at its first
    // step.
    m_bar->showSize(sizeButtonFace(isEnlarged(frame().size(), screen)));
}

// Showing and leaving

void OverlayPanel::showOnActiveSpace(bool makingKey, bool activating)
{
    const auto settled = [this] { return m_mode == Mode::Reading ? int(BesideFullScreen) : 0; };
    SpacePlacement::show(*this, activating, settled, [&] { orderFront(makingKey || activating); });
}

void OverlayPanel::dismiss()
{
    // With the Home card underneath the window stays up and onClose alone is told.
    if (m_mode == Mode::Home || !m_homeUnderneath)
        orderOut();
    tell(onClose);
}

void OverlayPanel::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Space:
        return tell(onPlayToggle);
    case Qt::Key_Escape:
        return dismiss();
    case Qt::Key_Left:
        return tell(onPrev);
    case Qt::Key_Right:
        return tell(onNext);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (auto* const button = qobject_cast<QAbstractButton*>(focusWidget()))
            button->click();
        return;
    default:
        AppWindow::keyPressEvent(event);
    }
}

// What is read

void OverlayPanel::setContent(const AttributedText& text)
{
    m_follow.contentReplaced();
    m_text->setText(text);
}

void OverlayPanel::highlight(const std::optional<TextRange>& word)
{
    if (word == m_text->word())
        return;
    m_text->setWord(word);
    if (!word)
        return;
    if (m_follow.wordMoved([&] { return m_text->isOnScreen(*word); }))
        m_text->reveal(*word);
    // After the reveal, which can bring the word back on screen and so change what the button
    // shows.
    showFollowing();
}

void OverlayPanel::highlightSentence(const std::optional<TextRange>& sentence)
{
    m_text->setSentence(sentence);
}

void OverlayPanel::setReadingHighlight(const ReadingHighlight& highlight)
{
    m_text->setHighlight(highlight);
}

void OverlayPanel::setFollowing(bool on)
{
    m_follow.set(on);
    showFollowing();
    if (on)
        revealSpoken();
}

void OverlayPanel::followToggled(bool on)
{
    setFollowing(on);
    // Only the user's switch is reported; setFollowing() from the program is not, so the owner can
    // answer with it without a loop.
    tell(onFollowToggle, on);
}

void OverlayPanel::revealSpoken()
{
    if (m_text->sentence())
        m_text->reveal(*m_text->sentence());
    // Last, so that the word decides where the view ends up when both do not fit.
    if (m_text->word())
        m_text->reveal(*m_text->word());
}

void OverlayPanel::showFollowing()
{
    const auto wordVisible = [this] { return !m_text->word() || m_text->isOnScreen(*m_text->word()); };
    // True for the view unless the user has scrolled away and the word is off screen; without a
    // word there is nothing to lose sight of. The screen is asked only after scrolling away.
    const bool on = m_follow.showsFollowing(!m_follow.scrolledAway || wordVisible());
    const std::pair face(on, m_follow.enabled);
    if (std::exchange(m_shownFollowing, face) != face)
        m_bar->showFollowing(on, m_follow.enabled);
}

void OverlayPanel::setStatus(const std::optional<QString>& text)
{
    m_status->setText(text.value_or(QString()));
    m_status->setToolTip(text.value_or(QString()));
}

void OverlayPanel::setBusy(const std::optional<QString>& text)
{
    m_busy->setText(text);
}

void OverlayPanel::setVoice(const QString& id, const QString& languageName)
{
    m_bar->voicePicker().setToolTip(L("Voice for %@", languageName));
    m_bar->voicePicker().select(id);
}

OverlayPanel::Paint OverlayPanel::highlightPaint(std::optional<qsizetype> washAt) const
{
    Paint paint;
    if (const auto& word = m_text->word()) {
        paint.background = m_text->ground(word->at);
        paint.ink = m_text->ink(word->at);
    }
    if (const auto& sentence = m_text->sentence(); !washAt && sentence) {
        const bool wordFirst = m_text->word() && m_text->word()->at <= sentence->at;
        // An index where the sentence's own ground shows: for a sentence at 10, a word at 10 with
        // end() 15 gives 15, a word at 20 gives 10. A given washAt goes before this.
        washAt = wordFirst ? m_text->word()->end() : sentence->at;
    }
    if (washAt)
        paint.wash = m_text->ground(*washAt);
    return paint;
}
