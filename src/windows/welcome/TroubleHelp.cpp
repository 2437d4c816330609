/*
 * Offers another key to a user whose shortcut seems to do nothing. `setTrying(true)` starts a
 * timer, its end shows the link, and a click on the link swaps it for this row with the recorder;
 * `setTrying(false)` takes all of it back from any stage.
 */
#include "windows/welcome/TroubleHelp.h"

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Label.h"
#include "panel/controls/LinkButton.h"
#include "windows/welcome/WelcomeViews.h"

using namespace std::chrono_literals;

namespace {

struct Help {
    QString link, label, note;
    std::chrono::seconds after;
};

Help helpFor(ShortcutRecorder::Mode mode)
{
    if (mode == ShortcutRecorder::Mode::Combination)
        return { L("Didn't work? Change the shortcut…"), L("Read with this shortcut:"),
            L("Pick a combination no other app uses."), 10s };
    return { L("Not working? Choose a different key…"), L("Hold this key to talk:"),
        L("Right ⌘ and F13 are usually free."), 8s };
}

}

TroubleHelp::TroubleHelp(ShortcutRecorder::Mode mode, QWidget* parent)
    : QWidget(parent)
    , m_link(new LinkButton(helpFor(mode).link))
    , m_recorder(new ShortcutRecorder(mode))
{
    const Help help = helpFor(mode);
    m_recorder->setAccessibleName(help.label);
    QBoxLayout* row = WelcomeViews::row(8, this);
    row->addWidget(new Label(help.label, { .size = 12 }));
    row->addWidget(m_recorder);
    row->addWidget(new WrappingLabel(help.note, { .size = 11 }, SystemColor::kTertiaryLabel), 1);

    m_patience.setSingleShot(true);
    m_patience.setInterval(help.after);
    connect(&m_patience, &QTimer::timeout, this, [this] {
        m_link->show();
        tell(onChange);
    });
    connect(m_link, &QPushButton::clicked, this, [this] {
        m_link->hide();
        show();
        tell(onChange);
    });
    // Link and row are hidden explicitly, so showing the page does not bring them up with it.
    setTrying(false);
}

void TroubleHelp::setTrying(bool trying)
{
    if (!trying) {
        m_patience.stop();
        m_link->hide();
        hide();
    } else if (!m_patience.isActive() && !isOffered()) {
        // Repeated calls leave a running timer alone; restarting it each time could put the link
        // off for ever.
        m_patience.start();
    }
}

bool TroubleHelp::isOffered() const
{
    // `isHidden` tells what was hidden explicitly, so the answer holds even while the page is not
    // on the screen.
    return !m_link->isHidden() || !isHidden();
}
