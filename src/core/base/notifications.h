#pragma once

#include "core/base/notification.h"

#include <QByteArray>
#include <QHash>
#include <QObject>
#include <QSet>
#include <functional>
#include <initializer_list>
#include <memory>
#include <mutex>
#include <vector>

// How the parts of the program tell each other what changed. post() calls every observer at once, on the
// posting thread. During a post, observers can be removed, added or deleted; an added one gets the next
// notification.
//
// remove() doesn't wait for a call that is running on another thread. So if a notification can be posted off
// the main thread, its observer's function must own, or share, everything it uses.
class Notifications {
public:
    static Notifications &center();

    // The function takes the notification's value, or nothing. A QObject owner can simply be deleted, on the
    // thread it lives on. Any other owner must call remove().
    template <typename Object, typename Owner, typename Function>
    void observe(const Notification<Object> &name, Owner *owner, Function function)
    {
        add(name, owner, [function = std::move(function)]([[maybe_unused]] const void *object) {
            if constexpr (std::is_invocable_v<const Function &>)
                function();
            else
                function(*static_cast<const Object *>(object));
        });
    }
    // Observes several notifications, whatever values they carry.
    template <typename Owner>
    void observe(
        std::initializer_list<NotificationName> names, Owner *owner, const std::function<void()> &function)
    {
        for (const NotificationName &name : names)
            add(name, owner, [function](const void *) { function(); });
    }
    void remove(const QObject *owner, const NotificationName &name = {}); // without a name: all
    void remove(const void *owner, const NotificationName &name = {});

    void post(const Notification<> &name) { deliver(name, nullptr); }
    template <typename Object>
    void post(const Notification<Object> &name, const std::type_identity_t<Object> &object)
    {
        deliver(name, &object);
    }

private:
    struct Entry;
    using Entries = std::vector<std::shared_ptr<Entry>>;
    using Observer = std::function<void(const void *object)>;

    Notifications() = default;
    void add(const NotificationName &name, const QObject *owner, Observer observer);
    void add(const NotificationName &name, const void *owner, Observer observer);
    void deliver(const NotificationName &name, const void *object);
    void forget(const QObject *owner);

    std::mutex m_mutex; // never held during a call of an observer
    QHash<QByteArray, Entries> m_entries;
    QSet<const QObject *> m_watched; // owners whose `destroyed` signal we follow
};
