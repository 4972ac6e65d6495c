#pragma once

#include "core/preferences/userdefaults.h"
#include "core/values/rgbcolor.h"

#include <QString>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <mutex>
#include <optional>

// What lies beneath every Pref (pref.h), which alone calls the functions that take a key; and the labels, the
// database folder and the serial numbers. Safe on any thread.
//
// Written values come back as text, so every getter takes text too: the digits it begins with count
// ("30 px" is 30), and "NO" is false. A value of another kind counts as absent.
class VXPrefsManager {
public:
    static VXPrefsManager &singleton();
    void setupDefaults(); // once, at start

    bool hasValueForKey(const QString &key) const; // stored or registered
    void savePrefs();
    QString usersDocumentsFolder() const;

    qint32 prefGetNumber(const QString &key, qint32 defaultValue = 0) const;
    // The default also for a number outside the range; a negative one counts as above any maximum.
    qint32 prefGetNumber(const QString &key, qint32 defaultValue, qint32 minValue, qint32 maxValue) const;
    quint64 prefGetUInt64(const QString &key) const;
    double prefGetDouble(const QString &key, double defaultValue = 0) const;
    bool prefGetBOOL(const QString &key, bool defaultValue = false) const;
    QString getStringForKey(const QString &key) const; // null when absent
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

    // Labels are 1 to 15; an item without a label has 0, whose name is "-".
    QString getLabelName(int index) const;
    void setLabelName(const QString &name, int index);
    std::optional<RgbColor> labelColor(int index) const;
    void setLabelColor(const RgbColor &color, int index);
    QColor labelColorForIndex(int index) const; // to draw with; invalid while coloured labels are off
    QString getExtraFieldName(int index) const; // 1 to 5

    QString prefDefaultDatabaseFolderPath() const; // made when missing
    // When the folder is away, people are asked once, on the main thread; until they answer, and on other
    // threads, the path is the one they know.
    QString prefGetDatabaseFolderPath();
    void prefSetDatabaseFolderPath(const QString &path);
    // The same path without a question. While the folder of the setting is away, people may have chosen the
    // default folder for this run.
    QString databaseFolderInUse() const;

    // Each number once, whichever threads ask; empty while numbering is off (`catalogNextSerial` is 0).
    // Passes over those that are taken. For a new catalog, call newSerialNumber().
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

void usePreferredTemporaryFolder(); // every program, at start

QString prefGetLabelName(int index);
void prefSetLabelName(int index, const QString &name);
QString prefGetExtraFieldName(int index);
QString prefCopyNewCatalogSerialNumber(const VXPrefsManager::IsTaken &isTaken = {});
