#include "connect_ui/consent/ConsentPrompt.h"

#include "connect_ui/consent/ConsentPanel.h"
#include "platform/desktop/FrontWindow.h"

ConsentPrompt::ConsentPrompt()
{
    m_queue.show = [this](const ConsentQueue::Entry& entry, const ConsentQueue::Answer& answer) {
        dismiss();
        m_panel = new ConsentPanel(entry, answer);
        m_panel->present();
    };
    m_queue.hide = [this] { dismiss(); };
}

ConsentPrompt::~ConsentPrompt()
{
    dismiss();
}

std::shared_ptr<ConsentHandle> ConsentPrompt::ask(const ConsentRequest& request, std::function<void(bool)> completion)
{
    return m_queue.ask(request, std::move(completion));
}

void ConsentPrompt::dismiss()
{
    if (!m_panel)
        return;
    // A card that was clicked has the keyboard. Some window managers would hand it on to another window of ours.
    if (const auto worked = m_panel->isActiveWindow() ? platform::frontWindow() : std::nullopt)
        platform::giveKeyboard(*worked, 0);
    m_panel->orderOut();
    m_panel->deleteLater();     // its own button may be what is running
    m_panel.clear();
}
