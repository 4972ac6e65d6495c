#pragma once

#include <QHash>
#include <QObject>
#include <QSet>
#include <QString>
#include <any>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

// How the parts of the program tell each other what changed. A notification is delivered at once, on
// the posting thread, to every observer that is registered when its turn comes: an observer may leave,
// register others or die while it is told. Those who register during a post hear of the next one.
//
// remove() does not wait for another thread that is just telling the observer. What may be posted off
// the main thread is therefore observed by functions that own, or share, all they touch.
class Notifications {
public:
    using Observer = std::function<void(const std::any &object)>;

    static Notifications &center();

    // The observer leaves with its owner; `owner` must live on the thread that deletes it.
    void observe(const QString &name, QObject *owner, Observer observer);
    // For owners that are no QObject: they must call remove() themselves.
    void observe(const QString &name, const void *owner, Observer observer);
    void remove(const QObject *owner, const QString &name = {}); // without a name: all of them
    void remove(const void *owner, const QString &name = {});
    void post(const QString &name, const std::any &object = {});

private:
    struct Entry;
    using Entries = std::vector<std::shared_ptr<Entry>>;

    Notifications() = default;
    void forget(const QObject *owner);

    std::mutex m_mutex; // never held while an observer runs
    QHash<QString, Entries> m_entries;
    QSet<const QObject *> m_watched; // owners whose end we are told of
};
