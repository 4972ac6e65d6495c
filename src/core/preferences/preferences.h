#pragma once

#include "core/preferences/userdefaults.h"
#include "core/values/rgbcolor.h"

#include <QString>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <mutex>
#include <optional>

// The implementation of Pref (pref.h), plus the labels, the database folder and the serial numbers. Use a
// Pref instead of the functions that take a key. Safe on any thread.
//
// The settings file returns every value as text, so all getters accept text: a number is read from the digits
// at the beginning ("30 px" is 30), and "NO" is false. A value of an unsuitable type counts as missing.
class VXPrefsManager {
public:
    static VXPrefsManager &singleton();
    void setupDefaults(); // call once, at start

    bool hasValueForKey(const QString &key) const; // true for stored values and registered defaults
    void savePrefs();
    QString usersDocumentsFolder() const;

    qint32 prefGetNumber(const QString &key, qint32 defaultValue = 0) const;
    // Also returns the default for a number outside the range. Negative numbers count as above the maximum.
    qint32 prefGetNumber(const QString &key, qint32 defaultValue, qint32 minValue, qint32 maxValue) const;
    quint64 prefGetUInt64(const QString &key) const;
    double prefGetDouble(const QString &key, double defaultValue = 0) const;
    bool prefGetBOOL(const QString &key, bool defaultValue = false) const;
    QString getStringForKey(const QString &key) const; // null if missing
    QString getStringForKeyNotNULL(const QString &key) const;
    QVariantList copyArrayForKey(const QString &key) const;
    QVariantMap dictForKey(const QString &key) const;
    std::optional<RgbColor> prefGetColor(const QString &key) const;

    void prefSetNumber(quint32 value, const QString &key);
    void prefSetDouble(double value, const QString &key);
    void prefSetBOOL(bool value, const QString &key);
    void setString(const QString &text, const QString &key);
    void setValue(const QVariant &value, const QString &key); // lists, maps, bytes
    void prefSetColor(const RgbColor &color, const QString &key);

    // Labels are numbered 1 to 15. 0 means no label; its name is "-".
    QString getLabelName(int index) const;
    void setLabelName(const QString &name, int index);
    std::optional<RgbColor> labelColor(int index) const;
    void setLabelColor(const RgbColor &color, int index);
    QColor labelColorForIndex(int index) const; // for painting; invalid while color labels are turned off
    QString getExtraFieldName(int index) const; // 1 to 5

    QString prefDefaultDatabaseFolderPath() const; // created if missing
    // Asks people once if the folder is missing. The question appears on the main thread. Until it is
    // answered, and on other threads, this returns the stored path.
    QString prefGetDatabaseFolderPath();
    void prefSetDatabaseFolderPath(const QString &path);
    // Lets people choose another one, beginning at `start`. Empty if they cancel.
    QString chooseDatabaseFolder(const QString &start) const;
    // The same path, but never asks. It can differ from the stored one: while that folder is missing, people
    // can choose the default folder until they quit.
    QString databaseFolderInUse() const;

    // Returns each number only once, no matter how many threads ask, and skips numbers that are taken. Empty
    // while numbering is off (`catalogNextSerial` is 0). For a new catalog, call newSerialNumber() instead.
    using IsTaken = std::function<bool(const QString &number)>;
    QString prefCopyNewCatalogSerialNumber(const IsTaken &isTaken = {});

private:
    VXPrefsManager() = default;
    void announceChanges();
    QString beginWithDefaultFolder();
    QString askForDatabaseFolder(const QString &missing);
    void useDefaultFolderForNow();

    QObject m_observer;
    std::mutex m_serialNumbers;
};

void usePreferredTemporaryFolder(); // every program calls this at start

QString prefGetLabelName(int index);
void prefSetLabelName(int index, const QString &name);
QString prefGetExtraFieldName(int index);
QString prefCopyNewCatalogSerialNumber(const VXPrefsManager::IsTaken &isTaken = {});
