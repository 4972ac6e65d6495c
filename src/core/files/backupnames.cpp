/*
 * Recognizes a backup by removing the usual additions from its name with one regular expression. A
 * name that loses nothing is no backup.
 */
#include "core/files/backupnames.h"

#include "core/files/fileengine.h"

#include <QRegularExpression>

QByteArray nameInBackup(const QByteArray &backup)
{
    // The second alternative stops before the extension: "a (copy 2).jpg" loses " (copy 2)" and
    // becomes "a.jpg".
    static const QRegularExpression added(
        "^(backup|copy|original)( of)?[ _-]+" // "Backup of a.jpg"
        "|[ ._(-]+(original|orig|backup|bak|old|copy)( ?\\d+)?\\)?(?=\\.[^.]*$|$)"
        "|(\\.~\\d+)?~$", // "a.jpg~" and "a.jpg.~1~"
        QRegularExpression::CaseInsensitiveOption);
    const QString name = QString::fromUtf8(backup), file = QString(name).remove(added);
    return file == name ? QByteArray() : file.toUtf8();
}

bool isBackupName(const QByteArray &name)
{
    return !nameInBackup(name).isEmpty();
}

bool isNameOfBackup(const QByteArray &backup, const QByteArray &name)
{
    const QByteArray stem = withoutExtension(name);
    // This quick test spares most unrelated names the regular expression.
    if (backup == name || !backup.contains(stem))
        return false;
    const QByteArray file = nameInBackup(backup);
    // The extension may differ or be gone: "a.bak" gives "a", which is the stem of "a.jpg".
    return !file.isEmpty() && (file == name || withoutExtension(file) == stem || file == stem);
}

bool areFileAndBackup(const QByteArray &name, const QByteArray &other)
{
    return isNameOfBackup(name, other) || isNameOfBackup(other, name);
}
