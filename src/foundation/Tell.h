#pragma once

// Calls what the owner has set, if anything. A copy is called: the callback may destroy its holder, and itself with it.
template <typename Callback, typename... Arguments> void tell(const Callback& callback, const Arguments&... arguments)
{
    if (const Callback copy = callback)
        copy(arguments...);
}
