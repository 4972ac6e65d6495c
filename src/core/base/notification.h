#pragma once

struct NotificationName {
    const char *text = nullptr; // null: none
};

// The name of an event, with the type of the value that observers get. `void` means no value.
template <typename Object = void>
struct Notification : NotificationName {
    constexpr explicit Notification(const char *text)
        : NotificationName{text}
    {
    }
};
