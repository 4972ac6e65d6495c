#pragma once

#include <QSet>
#include <QString>

// Makes a safe folder name from an item's name, so that nothing is written outside the gallery.
QString galleryFolderName(const QString &shownName);

// Finds folder names for one page that differ from each other and from the page's own files. Names that
// differ only in case count as equal, because some servers and file systems don't distinguish them.
class GalleryFolderNames {
public:
    explicit GalleryFolderNames(QString path)
        : m_path(std::move(path))
    {
    }
    QString nameFor(const QString &shownName);

private:
    const QString m_path; // of the page's own folder
    QSet<QString> m_taken;
};
