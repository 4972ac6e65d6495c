/*
 * Keeps a table from a notification's text to the entries that observe it. add() fills it,
 * remove() takes entries out, and deliver() copies one list under the mutex and calls its
 * observers after unlocking. A copy can outlive a removal, so remove() also clears a flag in the
 * entry, which deliver() reads. For a QObject owner, the `destroyed` signal leads to forget().
 */
#include "core/base/notifications.h"

#include <atomic>
#include <cstring>

struct Notifications::Entry {
    const void *owner;
    Observer observer;
    // Atomic, because deliver() reads it without the mutex while remove() may clear it on another
    // thread.
    std::atomic<bool> registered = true;

    Entry(const void *owner, Observer observer)
        : owner(owner)
        , observer(std::move(observer))
    {
    }
};

Notifications &Notifications::center()
{
    static auto *center = new Notifications; // never freed, because static objects may still call remove()
    return *center;
}

void Notifications::add(const NotificationName &name, const QObject *owner, Observer observer)
{
    bool isNew = false;
    {
        std::lock_guard lock(m_mutex);
        isNew = !m_watched.contains(owner);
        m_watched.insert(owner);
    }
    if (isNew)
        QObject::connect(owner, &QObject::destroyed, [this](QObject *gone) { forget(gone); });
    // The cast picks the other overload. Without it, this function would call itself forever.
    add(name, static_cast<const void *>(owner), std::move(observer));
}

void Notifications::add(const NotificationName &name, const void *owner, Observer observer)
{
    auto entry = std::make_shared<Entry>(owner, std::move(observer));
    std::lock_guard lock(m_mutex);
    m_entries[name.text].push_back(std::move(entry));
}

void Notifications::remove(const QObject *owner, const NotificationName &name)
{
    remove(static_cast<const void *>(owner), name);
}

void Notifications::remove(const void *owner, const NotificationName &name)
{
    Entries removed; // destroyed after the mutex is unlocked, together with what the observers own
    std::lock_guard lock(m_mutex);
    for (auto it = m_entries.begin(); it != m_entries.end();) {
        if (!name.text || it.key() == name.text) {
            std::erase_if(*it, [&](const std::shared_ptr<Entry> &entry) {
                if (entry->owner != owner)
                    return false;
                entry->registered = false;
                removed.push_back(entry);
                return true;
            });
        }
        it = it->empty() ? m_entries.erase(it) : std::next(it);
    }
}

void Notifications::forget(const QObject *owner)
{
    remove(owner);
    std::lock_guard lock(m_mutex);
    // A new object can get the same address. If the old one stayed in the set, add() wouldn't
    // connect to the new one's signal.
    m_watched.remove(owner);
}

void Notifications::deliver(const NotificationName &name, const void *object)
{
    Entries entries;
    {
        std::lock_guard lock(m_mutex);
        entries = m_entries.value(QByteArray::fromRawData(name.text, qsizetype(std::strlen(name.text))));
    }
    for (const std::shared_ptr<Entry> &entry : entries) {
        // Looked up just before each call, because an observer called earlier in this loop may
        // have removed this one.
        if (entry->registered)
            entry->observer(object);
    }
}
