#pragma once

#include <QString>
#include <functional>

class QObject;

// People's key for The Movie Database. It is stored in the keyring, which may ask them to unlock it, so a
// worker thread loads it, and only once. Without a keyring, the key lasts until the program quits. Use this
// on the main thread.
class MovieDatabaseKey {
public:
    static MovieDatabaseKey &singleton();

    bool isThere() const; // doesn't access the keyring
    // Calls `loaded` later, unless `context` was deleted meanwhile. The key is null if the keyring is locked
    // and `mayAsk` is false, or if people don't unlock it.
    void load(bool mayAsk, QObject *context, std::function<void(const QString &key)> loaded);
    void set(const QString &key); // an empty key removes the stored one
    void moveFromSettings(); // older versions stored the key there

private:
    void store();

    QString m_key; // null if not loaded yet
};
