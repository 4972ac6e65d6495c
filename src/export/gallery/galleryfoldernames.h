#pragma once

#include <QSet>
#include <QString>

// An item's name as that of a folder: no path leads out of the gallery.
QString galleryFolderName(const QString &shownName);

// Names for the folders of one page, clear of each other and of the page's own files. Servers and other
// systems may tell no capitals apart.
class GalleryFolderNames {
public:
    QString nameFor(const QString &shownName);

private:
    QSet<QString> m_taken;
};
