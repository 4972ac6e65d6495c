#pragma once

#include <QObject>
#include <QString>
#include <QVariant>
#include <atomic>
#include <functional>
#include <mutex>
#include <optional>

// Where values that people chose are kept: an INI file that other programs of the system read too.
// Registered defaults live in memory only and are never written. Safe on any thread.
//
// What was written comes back as text: the number 30 as "30". VXPrefsManager gives typed values.
class UserDefaults {
public:
    static UserDefaults &standard();
    static QString filePath(); // the same for every program of the system

    QVariant value(const QString &key) const; // stored, else registered, else invalid
    bool hasStored(const QString &key) const;
    void set(const QString &key, const QVariant &value); // an invalid value removes
    void remove(const QString &key);
    void registerDefaults(const QVariantHash &defaults);

    // Called on the changing thread after this program changed the value; leaves with its owner.
    void observe(const QString &key, QObject *owner, std::function<void()> changed);

    // Writes what was set, at once; what is not written this way follows after some seconds. Also takes
    // in at once what another program wrote, which readers otherwise see a moment later. People are told
    // when writing begins to fail; the changes then wait for the next time.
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
    // With the mutex held.
    QVariant current(const QString &key) const;
    void readWhenChanged() const;
    QHash<QString, Change> changesToWrite() const;

    mutable std::mutex m_mutex;
    mutable QVariantHash m_stored; // the file, with what was not written yet
    mutable QByteArray m_fileStamp;
    mutable qint64 m_lastLook = 0;
    QVariantHash m_registered;
    QHash<QString, Change> m_unwritten;
    quint64 m_changeCount = 0;
    std::atomic<bool> m_willWrite = false;
    std::mutex m_writing; // one writer at a time, while others read
    bool m_isFailing = false; // and people know; under m_writing
};
