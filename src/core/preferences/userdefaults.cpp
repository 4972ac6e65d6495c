/*
 * Answers settings from memory, where the values of the file hide the registered defaults. A
 * change enters m_stored at once and m_unwritten under a new number; a timer then lets
 * synchronize() merge the unwritten changes into the file on a pool thread. Getters first compare
 * the file's stamp and read the file again if it differs, putting unwritten changes on top.
 * m_mutex guards the values, while m_writing is taken before it and stays locked during the slow
 * disk work.
 */
#include "core/preferences/userdefaults.h"

#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/preferences/preferences.texts.h"
#include "core/preferences/settingsfile.h"
#include "platform/desktop/desktop.h"

#include <QCoreApplication>
#include <QFile>
#include <QStandardPaths>
#include <QThreadPool>
#include <chrono>
#include <sys/stat.h>
#include <utility>

// Reading many settings in a row costs one look at the file in this time, not one for each value.
static constexpr qint64 lookEveryMs = 20;
static constexpr double writeAfterSeconds = 3;

// Uses the steady clock, so setting the system's time can't delay the next look at the file.
static qint64 clockMs()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// This value changes whenever the file is replaced or written. Empty if there is no file.
static QByteArray stampOf(const QString &path)
{
    struct stat info;
    if (::stat(QFile::encodeName(path).constData(), &info) != 0)
        return {};
    // The nanoseconds tell apart two writes within a second that leave the size the same.
    return QByteArray::number(quint64(info.st_ino)) + ' ' + QByteArray::number(qint64(info.st_size)) + ' '
        + QByteArray::number(qint64(info.st_mtim.tv_sec)) + ' '
        + QByteArray::number(qint64(info.st_mtim.tv_nsec));
}

static QByteArray changeNotification(const QString &key)
{
    return "preference " + key.toUtf8();
}

UserDefaults &UserDefaults::standard()
{
    static auto *defaults = new UserDefaults; // never freed, because threads can outlive main()
    return *defaults;
}

QString UserDefaults::filePath()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation)
        + "/Tavrolind/Tavrolind.ini";
}

QVariant UserDefaults::value(const QString &key) const
{
    std::lock_guard lock(m_mutex);
    readWhenChanged();
    return current(key);
}

QVariant UserDefaults::current(const QString &key) const
{
    const auto stored = m_stored.constFind(key);
    return stored != m_stored.constEnd() ? *stored : m_registered.value(key);
}

bool UserDefaults::hasStored(const QString &key) const
{
    std::lock_guard lock(m_mutex);
    readWhenChanged();
    return m_stored.contains(key);
}

void UserDefaults::set(const QString &key, const QVariant &value)
{
    if (!value.isValid())
        change(key, std::nullopt);
    else if (value.typeId() == QMetaType::QStringList)
        change(key, value.toList()); // a string list with one text would be read back as a text
    else
        change(key, value);
}

void UserDefaults::remove(const QString &key)
{
    change(key, std::nullopt);
}

// Observers run after the mutex is released, because they may call value(), which locks the same
// mutex and would wait forever.
void UserDefaults::change(const QString &key, const std::optional<QVariant> &value)
{
    if (key.isEmpty())
        return;
    bool isSeen = false;
    {
        std::lock_guard lock(m_mutex);
        readWhenChanged();
        const QVariant before = current(key);
        const bool wasStored = m_stored.contains(key);
        if (value)
            m_stored.insert(key, *value);
        else
            m_stored.remove(key);
        const QVariant after = current(key);
        // Storing a value that equals the default still counts if nothing was stored. With a
        // default of 30, setting 30 leaves `before` equal to `after`, but it is written, and
        // observers aren't called.
        if (before == after && wasStored == value.has_value())
            return;
        m_unwritten.insert(key, {value, ++m_changeCount});
        isSeen = before != after;
    }
    writeLater();
    if (isSeen)
        Notifications::center().post(Notification<>(changeNotification(key).constData()));
}

void UserDefaults::writeLater()
{
    QCoreApplication *application = QCoreApplication::instance();
    // The application is checked first. Otherwise the flag would be set without a timer to clear
    // it, and no later change would start one.
    if (!application || m_willWrite.exchange(true))
        return;
    const auto write = [this] {
        // Cleared before writing starts, so a change made during the writing gets a timer of its
        // own.
        m_willWrite = false;
        QThreadPool::globalInstance()->start([this] { synchronize(); }); // may wait for the disk
    };
    RunLoop::after(writeAfterSeconds, application, write, RunLoop::During::Always);
}

void UserDefaults::readWhenChanged() const
{
    const qint64 now = clockMs();
    // Zero means that the file must be looked at now, which synchronize() uses after writing.
    if (m_lastLook != 0 && now - m_lastLook < lookEveryMs)
        return;
    m_lastLook = now;
    // Taken before reading. If the file changes in between, the older stamp is kept, and a later
    // look reads the file again.
    const QByteArray stamp = stampOf(filePath());
    if (stamp.isEmpty() || stamp == m_fileStamp)
        return;
    std::optional<QVariantHash> stored = readSettingsFile(filePath());
    if (!stored)
        return; // keep the known values; the next attempt reads the file again
    for (QVariant &value : *stored) {
        if (!value.isValid() || value.typeId() == QMetaType::QStringList)
            value = value.toList(); // lists are read as they were set, even empty ones
    }
    // Without this, reading the file would bring back old values for changes that still wait to be
    // written.
    apply(m_unwritten, *stored);
    m_stored = *stored;
    m_fileStamp = stamp;
}

QHash<QString, UserDefaults::Change> UserDefaults::changesToWrite() const
{
    if (!stampOf(filePath()).isEmpty())
        return m_unwritten;
    QHash<QString, Change> everything; // someone has deleted the file, so write everything
    for (auto stored = m_stored.begin(); stored != m_stored.end(); ++stored)
        everything.insert(stored.key(), {*stored, m_unwritten.value(stored.key()).number});
    return everything;
}

void UserDefaults::apply(const QHash<QString, Change> &changes, QVariantHash &values)
{
    for (const auto &[key, change] : changes.asKeyValueRange()) {
        if (change.value)
            values.insert(key, *change.value);
        else
            values.remove(key);
    }
}

// Uses a message of the desktop, because it stays visible even if the program is just ending.
static void tell(const QString &failure, const QString &reason)
{
    TavForceLog(failure + ' ' + reason);
    QCoreApplication *application = QCoreApplication::instance();
    if (application && !platform::notify(failure, reason))
        RunLoop::after(0, application, [=] { displayMessageAndInformation(failure, reason); });
}

void UserDefaults::synchronize()
{
    std::lock_guard writing(m_writing);
    std::unique_lock lock(m_mutex);
    // A copy, so that getters and setters can go on while the disk is busy.
    const QHash<QString, Change> changes = changesToWrite();
    const bool wasNeverRead = m_fileStamp.isEmpty() && !stampOf(filePath()).isEmpty();
    lock.unlock();
    const auto change = [&](QVariantHash &values) { apply(changes, values); };
    QString damaged;
    const Result error = changes.isEmpty() ? Result() : changeSettingsFile(filePath(), change, &damaged);
    // Only the first of several failures in a row is told. A success resets the flag, so the next
    // failure is told again.
    if (!std::exchange(m_isFailing, error != Result::Ok) && error)
        tell(wasNeverRead ? Text::SettingsNotRead() : Text::SettingsNotSaved(),
            resultText(error) + '\n' + filePath());
    if (!damaged.isNull())
        tell(Text::SettingsAreDamaged(), Text::DamagedSettingsAreKept(damaged));
    lock.lock();
    if (!error) {
        // If change 5 of a key was written while change 6 arrived, the numbers differ and change 6
        // stays for the next attempt.
        m_unwritten.removeIf([&](auto change) { // unless it has changed again
            return changes.value(change.key()).number == change->number;
        });
    }
    m_lastLook = 0;
    readWhenChanged();
}

// A later default replaces an earlier one for the same key, and observers aren't called.
void UserDefaults::registerDefaults(const QVariantHash &defaults)
{
    std::lock_guard lock(m_mutex);
    m_registered.insert(defaults);
}

// Changes that come from the file don't arrive here, because readWhenChanged() posts nothing.
void UserDefaults::observe(const QString &key, QObject *owner, std::function<void()> changed)
{
    Notifications::center().observe(
        Notification<>(changeNotification(key).constData()), owner, std::move(changed));
}
