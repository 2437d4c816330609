#pragma once

#include <optional>

#include "panel/window/AppWindow.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/Notifications.h"
#include "windows/welcome/WelcomeState.h"

class BrandButton;
class LinkButton;
class QBoxLayout;
class SetupCorner;
class WelcomePage;

// Leads a new user through five pages to one reading and one dictation. It shows a `WelcomeState` and reports what the
// user does.
class WelcomeWindow final : public AppWindow, public WelcomeActions {
public:
    enum class Page { Languages, Setup, Read, Dictate, Done };

    WelcomeWindow();

    // The first state picks the page to begin on; later ones only change what the page shows.
    void apply(const WelcomeState& state);
    std::optional<Page> page() const { return m_page; }

    // Lines of "key=value" about the page and its controls.
    QStringList driverState() const;

    // The paragraph of the read page, in the first of these languages that has one.
    static QString sample(const std::vector<QString>& codes);

    // Draws a window with that state into a PNG file; false when it could not be written.
    static bool snapshot(const QString& path, const WelcomeState& state, bool dark, bool shadow = false);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void build();
    void turnTo(Page page);
    void navigate(int pages);
    void goNext();
    WelcomePage* makePage(Page page);
    void updatePage();
    void fitPage();

    WelcomeState m_state;
    WelcomeSteps m_steps;
    std::optional<Page> m_page;
    WelcomePage* m_pageView = nullptr;

    QBoxLayout* m_pageSlot;
    QWidget* m_navigation;
    BrandButton* m_back;
    LinkButton* m_skip;
    BrandButton* m_next;
    SetupCorner* m_corner;

    platform::Observation m_languageChange;
    platform::Lifetime m_lifetime;
};
