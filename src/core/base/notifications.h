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

// How the parts of the program tell each other what changed. A notification is delivered at once, on
// the posting thread, to every observer that is registered when its turn comes: an observer may leave,
// register others or be deleted while it is told. Those who register during a post hear of the next one.
//
// remove() does not wait for another thread that is just telling the observer. What may be posted off
// the main thread is therefore observed by functions that own, or share, all they touch.
class Notifications {
public:
    static Notifications &center();

    // The function takes what the notification carries, or nothing. An owner that is a QObject may simply be
    // deleted, on the thread where it lives; any other must call remove().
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
    // Any of these, whatever they carry.
    template <typename Owner>
    void observe(
        std::initializer_list<NotificationName> names, Owner *owner, const std::function<void()> &function)
    {
        for (const NotificationName &name : names)
            add(name, owner, [function](const void *) { function(); });
    }
    void remove(const QObject *owner, const NotificationName &name = {}); // without a name: all of them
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
    void add(const NotificationName &name, QObject *owner, Observer observer);
    void add(const NotificationName &name, const void *owner, Observer observer);
    void deliver(const NotificationName &name, const void *object);
    void forget(const QObject *owner);

    std::mutex m_mutex; // never held while an observer runs
    QHash<QByteArray, Entries> m_entries;
    QSet<const QObject *> m_watched; // owners whose end we are told of
};
