/*
 * Searches a single folder by name pattern, without descending into any of its subfolders.
 */
#include "metadata/readers/packagefiles.h"

#include <QDir>

QString firstFileIn(const QString &folder, const QString &pattern)
{
    const QStringList names = QDir(folder).entryList({pattern}, QDir::Files | QDir::NoSymLinks, QDir::Name);
    return names.isEmpty() ? QString() : folder + '/' + names.first();
}
