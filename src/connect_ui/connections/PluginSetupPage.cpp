/*
 * Shows the two steps of connecting through a plug-in, and keeps the second in line with the state
 * it is given. The constructor builds both steps and applies a default state; later calls of apply
 * replace the state as a whole and derive the texts, the colour and the button from it. The page
 * changes no state itself: clicks go out through the callbacks, and the result comes back through
 * apply.
 */
#include "connect_ui/connections/PluginSetupPage.h"

#include <QBoxLayout>
#include <QUrl>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Form.h"

namespace {

Label* text(const QString& text)
{
    return new WrappingLabel(text, { .size = 12 }, SystemColor::kSecondaryLabel);
}

QWidget* step(const QString& title, const Form::Views& views)
{
    QWidget* body = Form::column(views, 12);
    body->layout()->setContentsMargins(14, 12, 14, 12);
    // A button would otherwise be stretched over the whole width of the column; labels keep that
    // width to wrap in.
    for (QWidget* view : views)
        if (qobject_cast<QPushButton*>(view))
            body->layout()->setAlignment(view, Qt::AlignLeft);
    return Form::group(title, { body });
}

// From the application itself or from its directory of plug-ins, not by hand.
bool installsItself(const QUrl& url)
{
    // Compares only the host, so another page on the same host as a known plug-in's address counts
    // as well.
    return url.scheme() == "obsidian" || std::ranges::any_of(ConnectCatalogEntry::all(), [&](const auto& known) {
        return known.pluginInstallURL && QUrl(*known.pluginInstallURL).host() == url.host();
    });
}

QString instruction(const std::optional<QString>& url)
{
    // Without an address the files have to be copied by hand.
    if (url && installsItself(*url))
        return L("Install and enable Quorvane Read Aloud in your vault.");
    return L("Copy main.js, manifest.json and styles.css to .obsidian/plugins/quorvane-read-aloud/ in your vault, then "
             "enable the plugin.");
}

}

PluginSetupPage::PluginSetupPage(const ConnectCatalogEntry& entry)
    : entry(entry)
    , installButton(new QPushButton(L("Get plugin ↗"), this))
    , status(new Label({}, { .size = 12, .weight = TextFont::Weight::Semibold }))
    , note(text({}))
    , connectButton(new QPushButton)
{
    const std::optional<QString> url = entry.pluginInstallURL;
    Form::Views installing { text(instruction(url)), installButton };
    if (url) {
        installButton->setToolTip(*url);
        connect(installButton, &QPushButton::clicked, this, [this, url] { tell(onOpenPlugin, *url); });
    } else {
        // Hidden but still in the list, so the layout takes it in either way.
        installButton->hide();
        installing.push_back(text(L("Plugin download unavailable. Continue if already installed.")));
    }
    // The callback is chosen at the click, from the last applied state, so this one connection
    // serves both "Connect" and "Done".
    connect(connectButton, &QPushButton::clicked, this, [this] { tell(m_state.connected ? onDone : onConnect); });

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(24);
    column->addWidget(text(L("Read notes aloud with word highlighting.")));
    column->addWidget(step(L("1. Install the plugin"), installing));
    column->addWidget(step(L("2. Connect to Quorvane"), { status, note, connectButton }));
    // Comes last because it writes to the labels and the button made above.
    apply({});
}

void PluginSetupPage::apply(const State& state)
{
    // Stored first, since whatIsNext reads the member and not the argument.
    m_state = state;
    status->setText(state.connected ? L("Connected") : state.connecting ? L("Connecting…") : L("Not connected"));
    status->setInk(state.connected ? SystemColor::kGreen : SystemColor::kSecondaryLabel);
    note->setText(whatIsNext());
    connectButton->setText(state.connected ? L("Done") : state.connecting ? L("Connecting…") : L("Connect"));
    connectButton->setAccessibleName(connectButton->text() + ' ' + entry.name);
    // "Done" works even when applications may not connect; "Connect" needs that permission and no
    // attempt under way.
    connectButton->setEnabled(state.connected || (state.enabled && !state.connecting));
}

QString PluginSetupPage::whatIsNext() const
{
    // The order is that of precedence: a missing permission is told before a running attempt, and
    // a hint replaces the general advice only when neither applies.
    if (m_state.connected)
        return L("Use the read shortcut or Obsidian’s Read aloud command.");
    if (!m_state.enabled)
        return L("Enable app access in Connections, then return here.");
    if (m_state.connecting)
        return L("Connecting to %@…", entry.name);
    if (!m_state.hint.isEmpty())
        return m_state.hint;
    return m_state.needsApproval ? L("Approve in Quorvane. Connecting won’t start reading.")
                                 : L("Connecting won’t start reading.");
}
