/*
 * Polls a folder for numbered command files, runs one at a time against the visible windows and
 * writes an answer under the same number. A command goes from poll to run, which hands its result
 * to a callback; after a short wait for the windows to settle, reply adds a fresh description of
 * the screen and lets the next number in. Windows are found by name and buttons by title at the
 * time of use, so no pointer to them is kept between commands.
 */
#include "shell/UIDriver.h"

#include <cmath>

#include <QApplication>
#include <QDir>
#include <QRegularExpression>
#include <QSaveFile>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "panel/window/OverlayPanel.h"
#include "panel/window/WindowPicture.h"
#include "platform/desktop/Desktop.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/Trust.h"
#include "windows/terms/TermsWindow.h"
#include "windows/welcome/AccessibilityHelper.h"
#include "windows/welcome/ChoiceTile.h"
#include "windows/welcome/WelcomeWindow.h"

namespace {

constexpr double kPollSeconds = 0.1;
constexpr double kSettleSeconds = 0.2;     // between a command and the look at the screen
constexpr const char* kViaEvents = "ok via=events";

// The one that has the keyboard comes first.
std::vector<AppWindow*> onScreen()
{
    std::vector<AppWindow*> windows;
    for (QWidget* widget : QApplication::topLevelWidgets())
        if (auto* window = dynamic_cast<AppWindow*>(widget); window && window->isVisible() && !window->isMinimized())
            windows.push_back(window);
    // Stable, so the windows without the keyboard keep the order in which Qt lists them.
    std::stable_partition(windows.begin(), windows.end(), std::mem_fn(&QWidget::isActiveWindow));
    return windows;
}

// Empty for all but the windows of first use.
QString nameOf(const AppWindow* window)
{
    if (dynamic_cast<const TermsWindow*>(window))
        return "terms";
    if (dynamic_cast<const WelcomeWindow*>(window))
        return "welcome";
    return window == AccessibilityHelper::shared().panel() ? "helper" : "";
}

// "front" means the first window that has a name and is not the helper. The panel has no name, so
// it is passed over even when it has the keyboard.
AppWindow* windowNamed(const QString& wanted)
{
    for (AppWindow* window : onScreen())
        if (const QString name = nameOf(window);
            !name.isEmpty() && (wanted == "front" ? name != "helper" : name == wanted))
            return window;
    return nullptr;
}

QString titleOf(const QAbstractButton* control)
{
    return control->text().isEmpty() ? control->accessibleName() : control->text();
}

// A missing window gives an empty list, so callers need not check. Buttons without any title are
// left out, as a command could not name them.
QList<QAbstractButton*> controlsIn(const AppWindow* window)
{
    QList<QAbstractButton*> controls;
    if (window && window->contentView())
        controls = window->contentView()->findChildren<QAbstractButton*>();
    controls.removeIf(
        [](const QAbstractButton* control) { return !control->isVisible() || titleOf(control).isEmpty(); });
    return controls;
}

QString panelLine()
{
    for (const AppWindow* window : onScreen())
        if (const auto* panel = dynamic_cast<const OverlayPanel*>(window))
            return panel->mode() == OverlayPanel::Mode::Home ? "panel=home" : "panel=reading";
    return "panel=hidden";
}

QStringList screenLines()
{
    QStringList names;
    for (const AppWindow* window : onScreen())
        names += nameOf(window);
    // Windows without a name have added empty strings, which would show up as stray commas.
    names.removeAll(QString());
    const AppWindow* front = windowNamed("front");

    QStringList lines { "windows=" + names.join(','), "front=" + (front ? nameOf(front) : "none") };
    // The cast holds because a window gets the name "welcome" only after a dynamic_cast to this
    // type has succeeded.
    if (const auto* welcome = static_cast<const WelcomeWindow*>(windowNamed("welcome")))
        for (const QString& line : welcome->driverState())
            lines += "welcome." + line;
    for (const QAbstractButton* control : controlsIn(front))
        lines += "control=" + titleOf(control) + (control->isEnabled() ? "|enabled" : "|disabled");
    return lines;
}

QString press(AppWindow& window, QAbstractButton& control)
{
    // Checked before either way of clicking: a disabled button would ignore the click, and the
    // answer would still say "ok".
    if (!control.isEnabled())
        return QString("error: \"%1\" is %2")
            .arg(titleOf(&control), dynamic_cast<ChoiceTile*>(&control) ? "inactive" : "disabled");
    if (platform::isTrusted() && platform::desktop::isPresent()) {
        // The event goes to a place on the screen, so the window must not lie under another one.
        window.orderFront(true);
        platform::desktop::click(control);
        return kViaEvents;
    }
    control.click();
    return "ok via=action";
}

// The ordinal counts from 1 within one window, from top to bottom, and is 1 when missing or not a
// number. If the front window has one "Next" and the window behind it two, asking for the second
// "Next" presses the lower one behind.
QString click(const QString& title, const QString& ordinalText)
{
    bool isNumber = false;
    const int given = ordinalText.toInt(&isNumber);
    const int ordinal = isNumber ? given : 1;

    QStringList there;
    for (AppWindow* window : onScreen()) {
        QList<QAbstractButton*> found;
        for (QAbstractButton* control : controlsIn(window)) {
            // Also lists buttons of windows without a name, which are not pressed, so that a
            // failed search tells what was visible.
            there += titleOf(control);
            if (titleOf(control) == title && !nameOf(window).isEmpty())
                found += control;
        }
        // Buttons at the same height keep the order in which they were found.
        std::ranges::stable_sort(found, {}, [&](const QWidget* view) { return view->mapTo(window, QPoint()).y(); });
        if (ordinal >= 1 && ordinal <= found.size())
            return press(*window, *found[ordinal - 1]);
    }
    return QString("error: no \"%1\" on screen (there: %2)").arg(title, there.join(" | "));
}

QString type(int64_t keyCode, uint64_t flags)
{
    return platform::pressKey(keyCode, flags) ? kViaEvents : "error: keystrokes need Accessibility";
}

}

std::unique_ptr<UIDriver> UIDriver::startIfAsked()
{
    const QString folder = qEnvironmentVariable("QUORVANE_UI_DRIVER");
    if (kIsReleaseVariant || folder.isEmpty())
        return nullptr;
    return std::make_unique<UIDriver>(folder, qEnvironmentVariable("QUORVANE_UI_DRIVER_BREAK"));
}

UIDriver::UIDriver(const QString& folder, const QString& breakage)
    : m_folder(folder)
    , m_breakage(breakage)
    , m_timer(kPollSeconds, [this] { poll(); })
{
    QDir().mkpath(folder);
    Log::write("ui driver: listening in " + folder + (breakage.isEmpty() ? "" : ", broken on purpose: " + breakage));
}

void UIDriver::poll()
{
    // Done at every poll, not once, because the window may open at any time and may be made anew.
    if (auto* terms = static_cast<TermsWindow*>(m_breakage == "agree" ? windowNamed("terms") : nullptr))
        terms->onAgree = nullptr;

    // Looks for the next number only: if cmd.3 is absent, cmd.4 waits however long it has been
    // there.
    QFile file(QString("%1/cmd.%2").arg(m_folder).arg(m_next));
    if (m_busy || !file.open(QIODevice::ReadOnly))
        return;
    // Strips line breaks and nothing else. A general trim would also eat a tab at the end and so
    // change the number of fields.
    const QString command = QString::fromUtf8(file.readAll()).remove(QRegularExpression("^[\r\n]+|[\r\n]+$"));
    // Removed before it runs, so that the same file cannot be taken for a command again.
    file.remove();
    m_busy = true;
    // The answer keeps the number of its command, while m_next moves on at once. m_busy holds back
    // further commands until reply clears it, also during a long key hold.
    run(command.split('\t'), [this, number = m_next++](const QString& result) {
        platform::onMainAfter(kSettleSeconds, m_lifetime.guard([=, this] { reply(number, result); }));
    });
}

// Every path has to call done once, at once or later; without it no answer is written and the
// driver stays busy for good. Splitting yields at least one field even for an empty command, so
// first() has something to return.
void UIDriver::run(const QStringList& fields, const Done& done)
{
    const QString& command = fields.first();
    const qsizetype count = fields.size();
    if (command == "state")
        done("ok");
    else if (command == "shot" && count >= 2)
        done(shot(fields[1], fields.value(2, "front")));
    else if (command == "click" && (count == 2 || count == 3))
        done(click(fields[1], fields.value(2)));
    else if (command == "key" && count == 2)
        done(key(fields[1]));
    else if (command == "hold-voice" && count == 3)
        holdVoice(fields[1], fields[2], done);
    else
        done("error: unknown command " + fields.join(' '));
}

QString UIDriver::shot(const QString& path, const QString& windowName) const
{
    AppWindow* window = windowNamed(windowName);
    if (!window)
        return "error: no " + windowName + " window on screen";
    const QString failure = "error: could not draw the " + windowName + " window";
    // The name in the setting is compared with the file name without its last suffix: "shot:terms"
    // breaks a picture written to out/terms.png.
    if (m_breakage == "shot:" + QFileInfo(path).completeBaseName())
        return failure + " (broken on purpose)";
    QDir().mkpath(QFileInfo(path).path());
    return WindowPicture::write(WindowPicture::image(*window, false), path) ? "ok" : failure;
}

QString UIDriver::key(const QString& name) const
{
    if (name == "read")
        return type(readShortcut().keyCode, readShortcut().flags());
    return name == "esc" ? type(platform::kEscapeKey, 0) : "error: no key " + name;
}

void UIDriver::holdVoice(const QString& seconds, const QString& file, const Done& done)
{
    bool isNumber = false;
    const double hold = seconds.toDouble(&isNumber);
    const KeyCombo key = voiceKey();
    if (!isNumber || !std::isfinite(hold) || seconds != seconds.trimmed())
        return done("error: bad seconds " + seconds);
    if (!QFile::exists(file))
        return done("error: no " + file);
    if (!platform::isTrusted())
        return done("error: hold-voice needs Accessibility");
    if (!key.isModifier())
        return done("error: the voice key " + key.label + " is not a modifier");

    // The sound must be in place before the key goes down, since it counts from the next take on.
    tell(useAudio, file);
    platform::moveKey(key.keyCode, true);
    // The key is captured by value, so the one pressed is the one released even if the user's
    // choice changes meanwhile. A negative time counts as 0.
    platform::onMainAfter(std::max(hold, 0.0), m_lifetime.guard([key, done] {
        platform::moveKey(key.keyCode, false);
        done(kViaEvents);
    }));
}

void UIDriver::reply(int number, const QString& result)
{
    const QStringList lines = QStringList { result } + screenLines() + appState() << panelLine();
    // QSaveFile puts the file in place at commit, so a check that waits for this name does not
    // find half an answer.
    QSaveFile file(QString("%1/res.%2").arg(m_folder).arg(number));
    if (!file.open(QIODevice::WriteOnly) || file.write((lines.join('\n') + '\n').toUtf8()) < 0 || !file.commit())
        Log::write("ui driver: could not write " + file.fileName());
    // Cleared even when writing failed, so that one lost answer does not stop the commands after
    // it.
    m_busy = false;
}
