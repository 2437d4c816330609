/*
 * Builds a two-column window, with a sidebar on the left and a stack of pages on the right, from
 * one table of panes, and passes what the panes report on to the window's owner. The position of a
 * pane in that table is the shared index: the sidebar reports it, `showPane` applies it to the
 * stack, and `m_current` keeps it. Choosing by name, by link or by kind of history goes through
 * `select` to `showPane`. The setup page of a connection is an extra, temporary page of the stack,
 * which the next `showPane` takes away.
 */
#include "windows/settings/SettingsWindow.h"

#include <utility>

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QScrollArea>
#include <QStackedWidget>

#include "foundation/Tell.h"
#include "panel/controls/Form.h"
#include "panel/look/Paper.h"
#include "windows/settings/PlainPanes.h"
#include "windows/settings/Sidebar.h"

namespace {

constexpr QSize kSize(816, 650);
constexpr int kSidebarWidth = 178;     // the longest title, a Spanish one, fits
// This is an index into `m_panes`: with the seven panes below, 6 sets Permissions apart. It has to
// move along when a pane is added before that one.
constexpr int kGroupBreak = 6;     // the first pane below the sidebar's gap

}

SettingsWindow::SettingsWindow()
    : m_shortcutNote(Form::note({}))
{
    setWindowTitle(L("Quorvane Settings"));
    setTitleShown(false);
    setResizable(false);

    // The lambdas look up the window's callbacks when they run, so the owner can set those after
    // the window is made.
    m_form.onChange = [this](const Prefs& edited) { tell(onChange, edited); };
    m_general.onLoginToggle = [this](bool on) { tell(onLoginToggle, on); };
    m_readings->onReplay = [this](const QString& text) { tell(onReplayHistory, text); };
    connections.onSetup = [this](PluginSetupPage& setup) { showConnectionSetup(setup); };
    // Connections is the current pane already, but choosing it again makes `showPane` remove the
    // setup page.
    connections.onFinishSetup = [this] { select("Connections"); };
    m_shortcutNote->setInk(SystemColor::kRed);
    m_shortcutNote->hide();

    m_panes = {
        { "General", L("General"), "gearshape", m_general.view() },
        { "Languages", L("Languages"), "globe", PlainPanes::languages(m_form, m_languages) },
        { "Dictation", L("Dictation"), "mic", PlainPanes::dictation(m_form, m_dictations) },
        { "Read Aloud", L("Read Aloud"), "speaker.wave.2", PlainPanes::reading(m_form, m_shortcutNote, m_readings) },
        { "Connections", L("Connections"), "app.connected.to.app.below.fill",
            Form::page(L("Connections"), { connections.view() }, connections.enabledCheck) },
        { "Vocabulary", L("Vocabulary"), "character.book.closed", m_vocabulary.view() },
        { "Permissions", L("Permissions"), "lock.shield", m_permissions.view() },
    };
    // The table must be filled by now, and `showPane` needs the sidebar and the stack that
    // `buildContent` makes.
    buildContent();
    showPane(0);
    center(kSize);
}

// The views call the members, so they go first.
SettingsWindow::~SettingsWindow()
{
    // From here on, an edit that ends because the views are hidden or deleted can no longer call
    // the owner.
    onChange = nullptr;
    hide();
    delete contentView();
}

void SettingsWindow::buildContent()
{
    std::vector<Sidebar::Entry> entries;
    m_pages = new QStackedWidget;
    for (const Pane& pane : m_panes) {
        entries.push_back({ pane.title, pane.symbol });
        m_pages->addWidget(pane.view);
    }
    m_sidebar = new Sidebar(entries, kGroupBreak);
    m_sidebar->setAccessibleName(L("Settings"));
    m_sidebar->onChoose = [this](int index) { showPane(index); };

    QWidget* left = Form::column({ m_sidebar }, 0);
    left->layout()->setContentsMargins(8, kTitleBand, 8, 10);
    // The rule beside it takes the last unit of the width: 177 + 1 = 178.
    left->setFixedWidth(kSidebarWidth - 1);
    auto* rule = new PaperView;
    rule->setFill(SystemColor::kSeparator);
    rule->setFixedWidth(1);
    QWidget* right = Form::column({ m_pages }, 0);
    right->layout()->setContentsMargins(0, 30, 1, 1);
    setContentView(Form::line({ left, rule, right }, 0), true);
    m_sidebar->setFocus();
}

void SettingsWindow::refresh(const Prefs& prefs)
{
    follow(prefs);
    m_general.refresh();
    connections.reload();
    m_languages.refreshCapabilities();
    m_dictations->refresh();     // their ages
    m_readings->refresh();
    refreshStatus();
}

void SettingsWindow::refreshStatus()
{
    m_permissions.refresh();
    m_form.show(m_form.prefs());     // the note on live typing depends on its model
}

void SettingsWindow::follow(const Prefs& prefs)
{
    m_form.show(prefs);
    connections.prefs = prefs;
}

void SettingsWindow::setShortcutNote(const std::optional<QString>& note)
{
    m_shortcutNote->setText(note.value_or(QString()));
    m_shortcutNote->setVisible(note.has_value());
}

QStringList SettingsWindow::tabIDs() const
{
    QStringList ids;
    for (const Pane& pane : m_panes)
        ids += pane.id;
    return ids;
}

void SettingsWindow::select(const QString& tab)
{
    // The Connections pane answers to a second name. Both sides are compared in lower case, so
    // "READ ALOUD" finds "Read Aloud", but the space has to be there.
    const QString wanted = tab.toLower() == "connected apps" ? "connections" : tab.toLower();
    const auto found = std::ranges::find(m_panes, wanted, [](const Pane& pane) { return pane.id.toLower(); });
    if (found != m_panes.end())
        showPane(int(found - m_panes.begin()));
}

QString SettingsWindow::currentTabID() const
{
    return m_panes[size_t(m_current)].id;
}

void SettingsWindow::showPane(int index)
{
    // Takes the keyboard out of a page that is about to be left, so that a field there ends its
    // editing while its page is still shown. Choosing the same pane again leaves the keyboard
    // alone, unless a setup page has to go.
    if (m_pages->isAncestorOf(focusWidget()) && (index != m_current || m_setupPage))
        m_sidebar->setFocus();
    m_current = index;
    // This only marks the row. `Sidebar::select` does not report back, so `showPane` is not
    // entered again.
    m_sidebar->select(index);
    m_pages->setCurrentWidget(m_panes[size_t(index)].view);
    // The member is null at once, so `currentConnectionSetupID` gives none from here on, while the
    // page itself lives until the event loop deletes it.
    if (m_setupPage)
        std::exchange(m_setupPage, nullptr)->deleteLater();     // its own button may be what is running
    // A hidden window skips this, as `refresh` reloads the connections when it is opened.
    if (currentTabID() == "Connections" && isVisible())
        connections.reload();     // something may have been installed meanwhile
}

void SettingsWindow::showConnectionSetup(PluginSetupPage& setup)
{
    // This must come first: it makes Connections the current pane and removes an earlier setup
    // page. Called later, it would remove the new one.
    select("Connections");
    BarButton* back = Form::smallButton(L("Connections"));
    back->setSymbol({ "chevron.backward", 9, TextFont::Weight::Semibold });
    connect(back, &BarButton::clicked, this, [this] { select("Connections"); });
    m_setupPage = Form::page(L("Set up %@", setup.entry.name), { &setup }, nullptr, Form::line({ back, nullptr }, 0));
    // The page is added behind the panes, so their indexes 0 to 6 stay valid. `m_current` is left
    // on Connections, which is therefore what `currentTabID` still gives.
    m_pages->setCurrentIndex(m_pages->addWidget(m_setupPage));
}

std::optional<QString> SettingsWindow::currentConnectionSetupID() const
{
    return m_setupPage ? std::optional(connections.setupPage()->entry.id) : std::nullopt;
}

std::optional<SettingsWindow::Link> SettingsWindow::deepLink(const QUrl& url)
{
    if (url.scheme() != "quorvane" || url.host() != "settings")     // both come in lower case
        return std::nullopt;
    const QStringList parts = url.path().split('/', Qt::SkipEmptyParts);
    Link link;
    if (!parts.isEmpty())
        link.tab = parts[0];
    if (parts.size() > 1)
        link.connection = parts[1].toLower();
    return link;
}

void SettingsWindow::open(const Link& link)
{
    select(link.tab);
    // An unknown tab leaves the pane as it was, so the test is on the pane that is now current and
    // not on the name in the link.
    if (link.connection && currentTabID() == "Connections")
        connections.show(*link.connection);
}

HistoryGroup& SettingsWindow::history(HistoryKind kind) const
{
    return kind == HistoryKind::Dictations ? *m_dictations : *m_readings;
}

void SettingsWindow::showHistory(HistoryKind kind)
{
    select(kind == HistoryKind::Dictations ? "Dictation" : "Read Aloud");
    history(kind).expand();
}

void SettingsWindow::endEditing()
{
    // The focus goes first: that ends the editing in the field that has it, before
    // `VocabularyPane::endEditing` may rebuild its table.
    m_sidebar->setFocus();
    m_vocabulary.endEditing();
    m_languages.stopPreview();
}

int SettingsWindow::fittingWidth() const
{
    // A scroll area can be narrower than what it holds, so the widget inside is asked. This relies
    // on the pages of the stack being scroll areas.
    const auto* page = qobject_cast<const QScrollArea*>(m_pages->currentWidget());
    return kSidebarWidth + page->widget()->minimumSizeHint().width();
}

void SettingsWindow::closeEvent(QCloseEvent* event)
{
    endEditing();
    AppWindow::closeEvent(event);
}

void SettingsWindow::keyPressEvent(QKeyEvent* event)
{
    // A vocabulary field that has the keyboard takes Esc for itself through its own shortcut. The
    // W combination must match exactly: with Shift added, it goes to the base class.
    if (event->matches(QKeySequence::Cancel) || event->keyCombination() == (Qt::CTRL | Qt::Key_W))
        close();
    else
        AppWindow::keyPressEvent(event);
}
