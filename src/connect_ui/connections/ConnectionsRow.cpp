/*
 * Turns the state of one connection into text, an icon, a tooltip and a single button. The
 * constructor lays the widgets out once and hides those that depend on the state; after that,
 * showEntry, for a row with a catalogue entry, or showOther, for a row without one, fills them in
 * and can be called again for each new state. Both set the status and the button in one call of
 * showStatus, so that the two agree. A click only calls onAct, without telling which title the
 * button had, so the owner has to know the state itself.
 */
#include "connect_ui/connections/ConnectionsRow.h"

#include <QBoxLayout>
#include <QPainter>

#include "connect_ui/ProgramIconView.h"
#include "connect_ui/ShownText.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Form.h"
#include "panel/controls/LinkButton.h"
#include "panel/look/Appearances.h"
#include "platform/text/Unicode.h"

static constexpr int kLeastButtonWidth = 56;
static constexpr int kHeadHeight = 36;     // icon and button stay in the middle of it when the hint opens
static constexpr const char* kDot = " · ";

ConnectionsRow::ConnectionsRow(const std::optional<ConnectCatalogEntry>& entry)
    : entry(entry)
    , icon(new ProgramIconView(28))
    , name(new Label({}, { .size = 12.5, .weight = TextFont::Weight::Semibold }))
    , verification(new Label(L("Unverified"), { .size = 10.5 }, SystemColor::kOrange))
    , statusIcon(new SymbolView({ "circle.fill", 5 }, SystemColor::kGreen))
    , status(new Label({}, { .size = 11 }, SystemColor::kSecondaryLabel))
    , helpButton(new LinkButton(L("How to connect"), 11))
    , hint(Form::note({}))
    , button(Form::smallButton({}))
{
    // The hint and the help button stay out of sight until showHint has a text for them, the
    // button until showStatus has an action.
    layOut();
    helpButton->setCheckable(true);
    // The hint is opened and closed through the check state of this button alone, which is why
    // showHint closes it by unchecking the button.
    connect(helpButton, &QPushButton::toggled, hint, &QWidget::setVisible);
    connect(button, &QPushButton::clicked, this, [this] { tell(onAct); });
    for (QWidget* view : Form::Views { verification, statusIcon, helpButton, hint, button })
        view->hide();
    // Without an entry the name stays empty until the first showOther.
    if (!entry)
        return;
    name->setText(entry->name);
    name->setToolTip(summary());
    icon->showProgram(std::nullopt, "app.dashed");
}

void ConnectionsRow::layOut()
{
    name->setYields(true);
    button->setMinimumWidth(kLeastButtonWidth);
    QWidget* head = Form::column(
        { Form::line({ name, verification, nullptr }, 6), Form::line({ statusIcon, status, helpButton, nullptr }, 7) },
        2);
    QWidget* iconSlot = Form::line({ icon }, 0);
    QWidget* buttonSlot = Form::line({ nullptr, button }, 0);
    iconSlot->setFixedSize(icon->width(), kHeadHeight);
    // The width is that of the widest title, not of the current one, so the names keep their room
    // when a button changes from "Connect" to "Connecting…", and the buttons of all rows line up.
    buttonSlot->setFixedSize(buttonWidth(), kHeadHeight);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(14, 8, 14, 8);
    row->setSpacing(12);
    row->addWidget(iconSlot, 0, Qt::AlignTop);
    row->addWidget(Form::column({ head, hint }, 4), 1);
    row->addWidget(buttonSlot, 0, Qt::AlignTop);
}

int ConnectionsRow::buttonWidth()
{
    int widest = kLeastButtonWidth;
    // A title that showEntry or showOther gives the button has to be in this list too, or it may
    // not fit the fixed slot. Each button made for measuring is deleted at once.
    for (const QString& title : { L("Connect"), L("Connecting…"), L("Revoke"), L("Get ↗"), L("Set up"), L("Done") })
        widest = std::max(widest, std::unique_ptr<BarButton>(Form::smallButton(title))->sizeHint().width());
    return widest;
}

QString ConnectionsRow::summary() const
{
    // Needs an entry, so only the constructor, after its check, and showEntry may come here.
    return (entry->pluginBased ? L("Plugin") : L("App")) + kDot + entry->category + kDot + entry->developer;
}

void ConnectionsRow::showEntry(const Standing& standing, const QDateTime& now)
{
    using Kind = ConnectionState::Kind;
    const auto& [kind, app, getURL] = standing.state;
    const bool isComing = kind == Kind::ComingSoon;
    // The missing plug-in matters only while nothing is connected; once there is a grant, the row
    // is like any other.
    const bool needsPlugin = kind == Kind::NotConnected && entry->pluginName;

    icon->showProgram(standing.appURL, "app.dashed");
    icon->setOpacity(isComing ? 0.5 : 1);
    name->setInk(isComing ? SystemColor::kSecondaryLabel : SystemColor::kLabel);
    QString told = summary();
    if (app)
        told += kDot + (app->verified() ? L("Verified") : L("Unverified")) + '\n' + app->identity + '\n'
            + used(app->lastUsed, now);
    name->setToolTip(ShownText::toolTip(told));
    // Without a grant there is no identity to judge, so the badge is hidden rather than shown for
    // everyone who has not connected.
    verification->setVisible(app && !app->verified());
    statusIcon->setVisible(app.has_value());

    // The first case that fits wins. A grant comes before everything else: with `connecting` still
    // set the row already says "Connected" and offers "Revoke", which works even when applications
    // may not connect. Only "Set up" and "Connect" depend on `enabled`.
    if (app)
        showStatus(L("Connected"), L("Revoke"), true);
    else if (isComing)
        showStatus(L("Coming soon"), {}, false);
    else if (kind == Kind::NotInstalled)
        showStatus(L("Not installed"), L("Get ↗"), true);
    else if (standing.connecting)
        showStatus(L("Connecting…"), L("Connecting…"), false);
    else if (needsPlugin)
        showStatus(L("Plugin required"), L("Set up"), standing.enabled);
    else
        showStatus(L("Not connected"), L("Connect"), standing.enabled);
    showHint(needsPlugin || isComing ? QString() : standing.hint);     // a plug-in's setup page shows its hint
}

void ConnectionsRow::showOther(const AllowedApp& app, const std::optional<QString>& appURL, const QDateTime& now)
{
    const std::optional<QString> team = app.teamId();
    const QStringList told { app.clientId, team ? L("Verified") + kDot + *team : L("Unverified"), app.identity,
        used(app.lastUsed, now) };
    icon->showProgram(appURL);
    // Has to come before showStatus, which reads the name for the button's accessible name.
    name->setText(ShownText::name(app.name, app.clientId));
    name->setToolTip(ShownText::toolTip(told.join('\n')));
    verification->setVisible(!team);
    statusIcon->show();
    showStatus(L("Connected"), L("Revoke"), true);
}

void ConnectionsRow::showStatus(const QString& text, const QString& action, bool enabled)
{
    status->setText(text);
    button->setText(action);
    // Every row may have a "Revoke", so a screen reader is also told whose it is.
    button->setAccessibleName(action.isEmpty() ? QString() : action + ' ' + name->text());
    button->setEnabled(enabled);
    button->setVisible(!action.isEmpty());
}

void ConnectionsRow::showHint(const QString& text)
{
    // Compared before the new text is set: a reload with the same hint leaves it open, while a
    // changed or emptied one closes it.
    if (text != hint->text())
        helpButton->setChecked(false);
    hint->setText(text);
    helpButton->setToolTip(text);
    helpButton->setAccessibleName(L("How to connect") + ' ' + name->text());
    helpButton->setVisible(!text.isEmpty());
}

QString ConnectionsRow::used(const QDateTime& date, const QDateTime& now)
{
    // A date in the future gives a negative number and counts as just now, as do 0 to 59 seconds;
    // from 60 on the time is spelled out.
    const qint64 seconds = date.secsTo(now);
    return seconds < 60 ? L("Used just now")
                        : L("Used %@", platform::unicode::timeAgo(seconds, AppLanguages::locale(L10n::language())));
}

// The line that parts it from the row above.
void ConnectionsRow::paintEvent(QPaintEvent*)
{
    // The row at the top of its parent has y 0 and gets no line.
    if (y() > 0)
        QPainter(this).fillRect(0, 0, width(), 1, resolved(SystemColor::kSeparator, this));
}
