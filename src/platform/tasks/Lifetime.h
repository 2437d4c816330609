#pragma once

#include <memory>
#include <utility>

namespace platform {

// A member of an object that may end before the callbacks it has handed out are called. What `guard` gives may be copied
// and passed on by any thread, but is called on the thread on which the owner ends.
class Lifetime {
public:
    Lifetime() = default;
    Lifetime(const Lifetime&) = delete;
    Lifetime& operator=(const Lifetime&) = delete;

    // The callback, doing nothing once this has ended or was renewed.
    template <typename Callback> auto guard(Callback callback) const
    {
        return [alive = std::weak_ptr(m_alive), callback = std::move(callback)](auto&&... arguments) {
            if (!alive.expired())
                callback(std::forward<decltype(arguments)>(arguments)...);
        };
    }

    // Drops all callbacks guarded so far.
    void renew() { m_alive = std::make_shared<bool>(); }

private:
    std::shared_ptr<bool> m_alive = std::make_shared<bool>();
};

}
