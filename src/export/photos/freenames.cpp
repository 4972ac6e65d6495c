/*
 * Picks a path that is free on disk and among the names this object gave out earlier.
 */
#include "export/photos/freenames.h"

#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"

FreeNames::FreeNames(QString folder)
    : m_folder(std::move(folder))
{
}

QString FreeNames::take(const QString &base, const QString &extension)
{
    constexpr qsizetype longestName = 255, roomForNumber = 8; // in bytes
    // With the extension xml, 244 bytes are left for the base.
    const QString cut =
        QString::fromUtf8(cutUtf8(base.toUtf8(), longestName - roomForNumber - extension.size()));
    const QString wanted = feAcceptedPath(m_folder + '/' + cut + '.' + extension);
    QString path = wanted;
    // Each try starts from `wanted`, so photo.JPG is followed by photo 1.JPG and photo 2.JPG, not
    // photo 1 2.JPG.
    for (int n = 1; m_taken.contains(path.toCaseFolded()) || feFileExists(path); ++n)
        path = QString(wanted).insert(wanted.lastIndexOf('.'), ' ' + QString::number(n));
    m_taken.insert(path.toCaseFolded()); // memory cards usually ignore case
    return path;
}
