#pragma once

#include <QString>
#include <functional>

class QObject;

// People's key for The Movie Database. It lies in the keyring, which may ask them to unlock it, so another
// thread loads it, and only once. Without a keyring, the key lasts until the program quits. Main thread.
class MovieDatabaseKey {
public:
    static MovieDatabaseKey &singleton();

    bool isThere() const; // without asking the keyring
    // Answers later, unless the context is gone by then. Null while the keyring is locked, and `mayAsk` is
    // false or people leave it so.
    void load(bool mayAsk, QObject *context, std::function<void(const QString &key)> loaded);
    void set(const QString &key); // an empty one removes it
    void moveFromSettings(); // into which older versions wrote it

private:
    void store();

    QString m_key; // null: it was not loaded
};
