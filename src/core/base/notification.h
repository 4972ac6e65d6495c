#pragma once

struct NotificationName {
    const char *text = nullptr; // null: none
};

// The name of something that happens, with the type of what observers are told about it; void: nothing.
template <typename Object = void>
struct Notification : NotificationName {
    constexpr explicit Notification(const char *text)
        : NotificationName{text}
    {
    }
};
