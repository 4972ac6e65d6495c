#pragma once

#include "core/userdefaults.h"

#include <QColor>
#include <QString>
#include <QStringList>
#include <QVariant>
#include <functional>

// The one object through which the program reads and writes its preferences.
class VXPrefsManager {
public:
    static VXPrefsManager &singleton();
    void setupDefaults(); // registers every default; once, at start

    bool hasValueForKey(const QString &key) const; // stored or registered
    void savePrefs();
    QString usersDocumentsFolder() const;

    qint32 prefGetNumber(const QString &key, qint32 defaultValue = 0) const;
    qint32 prefGetNumber(const QString &key, qint32 defaultValue, qint32 minValue, qint32 maxValue) const;
    quint64 prefGetUInt64(const QString &key) const;
    double prefGetDouble(const QString &key, double defaultValue = 0) const;
    bool prefGetBOOL(const QString &key, bool defaultValue = false) const;
    QString getStringForKey(const QString &key) const; // null when absent
    QString getStringForKeyNotNULL(const QString &key) const;
    QVariantList copyArrayForKey(const QString &key) const;
    QVariantMap dictForKey(const QString &key) const;

    void prefSetNumber(quint32 value, const QString &key);
    void prefSetDouble(double value, const QString &key);
    void prefSetBOOL(bool value, const QString &key);
    void setString(const QString &text, const QString &key);
    void setValue(const QVariant &value, const QString &key); // lists, maps, bytes

    QString getLabelName(int index) const;
    void setLabelName(const QString &name, int index);
    QColor labelColor(int index) const; // invalid when there is none
    void setLabelColor(const QColor &color, int index);
    QColor labelColorForIndex(int index) const; // invalid while coloured labels are off
    QString getExtraFieldName(int index) const;

    QString prefDefaultDatabaseFolderPath() const;
    QString prefGetDatabaseFolderPath();
    void prefSetDatabaseFolderPath(const QString &path);
    // The database follows a changed folder; filled in by the catalogue model.
    void setDatabaseFolderHandler(std::function<void(const QString &path)> changePath);

    QString prefCopyNewCatalogSerialNumber();

private:
    VXPrefsManager() = default;
};

QString prefGetLabelName(int index);
void prefSetLabelName(int index, const QString &name);
QString prefGetExtraFieldName(int index);
QString prefCopyNewCatalogSerialNumber();
