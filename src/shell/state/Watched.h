#pragma once

#include <functional>
#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>

#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

// A record that several parts of the shell share: whoever changes a field does it here, and whoever depends on a field
// observes that field. Observers are told before the change returns, in the order they came. Main thread only.
template <typename Record> class Watched {
public:
    explicit Watched(Record record = {})
        : m_record(std::move(record))
    {
    }
    Watched(const Watched&) = delete;
    Watched& operator=(const Watched&) = delete;

    const Record& operator*() const { return m_record; }
    const Record* operator->() const { return &m_record; }

    template <typename Field> void set(Field Record::*field, const std::type_identity_t<Field>& value)
    {
        change([&](Record& record) { record.*field = value; });
    }

    // Several fields as one change.
    void change(const std::function<void(Record&)>& edit)
    {
        platform::expectMainThread();
        Record next = m_record;
        edit(next);
        if (next == m_record)
            return;
        m_record = std::move(next);
        platform::post(kChanged, this);
    }

    // Runs the task whenever one of the fields has changed; without fields, at every change.
    template <typename... Fields>
    [[nodiscard]] platform::Observation observe(platform::Task task, Fields Record::*... fields) const
    {
        const auto seen = std::make_shared<std::tuple<Fields...>>(m_record.*fields...);
        const auto look = [=, this] {
            [[maybe_unused]] const Record& record = m_record;
            const auto now = std::tie(record.*fields...);
            if (sizeof...(Fields) > 0 && *seen == now)
                return;
            *seen = now;
            task();
        };
        return platform::observe(kChanged, look, this);
    }

    // The same, and once now.
    template <typename... Fields>
    [[nodiscard]] platform::Observation follow(platform::Task task, Fields Record::*... fields) const
    {
        task();
        return observe(std::move(task), fields...);
    }

protected:
    Record m_record;

private:
    inline static const QString kChanged = QStringLiteral("shell.recordChanged");
};
