#pragma once

#include <QObject>
#include <QString>
#include <QVariant>
#include <atomic>
#include <functional>
#include <mutex>
#include <optional>

// Stores the settings that people choose, in an INI file that all our programs read. Registered defaults
// exist only in memory and are never written. Safe on any thread.
//
// Values are returned as text: the number 30 as "30". VXPrefsManager returns typed values.
class UserDefaults {
public:
    static UserDefaults &standard();
    static QString filePath(); // the same for all our programs

    QVariant value(const QString &key) const; // stored, else the default, else invalid
    bool hasStored(const QString &key) const;
    void set(const QString &key, const QVariant &value); // an invalid value removes the key
    void remove(const QString &key);
    void registerDefaults(const QVariantHash &defaults);

    // Calls `changed` after this program changed the value, on the thread that changed it, until the owner is
    // deleted.
    void observe(const QString &key, QObject *owner, std::function<void()> changed);

    // Writes all changes now; otherwise they are written a few seconds later. Also reads what other programs
    // have written, which getters otherwise notice a moment later. If writing fails, people are told the
    // first time, and the changes are kept for the next attempt.
    void synchronize();

private:
    struct Change {
        std::optional<QVariant> value; // empty: removed
        quint64 number = 0;
    };

    UserDefaults() = default;
    void change(const QString &key, const std::optional<QVariant> &value);
    void writeLater();
    static void apply(const QHash<QString, Change> &changes, QVariantHash &values);
    // Call these with the mutex locked.
    QVariant current(const QString &key) const;
    void readWhenChanged() const;
    QHash<QString, Change> changesToWrite() const;

    mutable std::mutex m_mutex;
    mutable QVariantHash m_stored; // the file's values, with our unwritten changes
    mutable QByteArray m_fileStamp;
    mutable qint64 m_lastLook = 0;
    QVariantHash m_registered;
    QHash<QString, Change> m_unwritten;
    quint64 m_changeCount = 0;
    std::atomic<bool> m_willWrite = false;
    std::mutex m_writing; // only one thread writes at a time; others can still read
    bool m_isFailing = false; // and people were told; protected by m_writing
};
