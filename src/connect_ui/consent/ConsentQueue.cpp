#include "connect_ui/consent/ConsentQueue.h"

#include <algorithm>

#include "foundation/Tell.h"

namespace {

struct Handle : ConsentHandle {
    void withdraw() override { tell(onWithdraw); }

    std::function<void()> onWithdraw;
};

}

std::shared_ptr<ConsentHandle> ConsentQueue::ask(const ConsentRequest& request, Answer completion)
{
    const int number = ++m_asked;
    m_entries.push_back({ request, now(), std::move(completion),
        schedule(std::max(request.timeoutSeconds, 1), [this, number] { finish(number, "timed out", false); }),
        number });
    log(QString("consent %1 queued identity=%2 position=%3")
            .arg(request.requestId, request.identity.string, QString::number(m_entries.size())));
    if (m_entries.size() == 1)
        present();

    const auto handle = std::make_shared<Handle>();
    handle->onWithdraw = m_lifetime.guard([this, number] { finish(number, "withdrawn", std::nullopt); });
    return handle;
}

void ConsentQueue::present()
{
    if (m_entries.empty())
        return tell(hide);
    tell(show, m_entries.front(), m_lifetime.guard([this, number = m_entries.front().number](bool allowed) {
        finish(number, allowed ? "allowed by the user" : "denied by the user", allowed);
    }));
}

void ConsentQueue::finish(int number, const QString& how, std::optional<bool> answer)
{
    const auto found = std::ranges::find(m_entries, number, &Entry::number);
    if (found == m_entries.end())
        return;
    log("consent " + found->request.requestId + ' ' + how);
    const bool wasShown = found == m_entries.begin();
    const Answer completion = std::move(found->completion);
    m_entries.erase(found);
    if (wasShown)
        present();
    if (answer)
        tell(completion, *answer);
}
