#pragma once

#include <QObject>
#include <QString>
#include <any>
#include <functional>

// How the parts of the program tell each other what changed. A notification is delivered at once, on
// the posting thread, to every observer that is registered when its turn comes: an observer may leave,
// register others or die while it is told.
class Notifications {
public:
    using Observer = std::function<void(const std::any &object)>;

    static Notifications &center();

    // The observer leaves with its owner; `owner` must live on the thread that deletes it.
    void observe(const QString &name, QObject *owner, Observer observer);
    // For owners that are no QObject: they must call remove() themselves.
    void observe(const QString &name, const void *owner, Observer observer);
    void remove(const void *owner, const QString &name = {});
    void post(const QString &name, const std::any &object = {});

private:
    Notifications() = default;
};
