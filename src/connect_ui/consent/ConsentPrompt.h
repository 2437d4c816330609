#pragma once

#include <QPointer>

#include "connect_ui/consent/ConsentQueue.h"

class ConsentPanel;

// Puts the server's questions to the user, one card at a time.
class ConsentPrompt : public ConnectConsentUI {
public:
    ConsentPrompt();
    ~ConsentPrompt() override;

    std::shared_ptr<ConsentHandle> ask(const ConsentRequest& request, std::function<void(bool)> completion) override;

private:
    void dismiss();

    ConsentQueue m_queue;
    QPointer<ConsentPanel> m_panel;
};
