#pragma once

#include "core/feedback/progress.h"
#include "export/gallery/galleryfailures.h"
#include "export/gallery/gallerypages.h"

#include <QSet>

class FileFinder;

// One gallery. It runs on a thread of its own and has the main thread list the items and find their files.
class GalleryExport {
public:
    GalleryExport(
        const GallerySettings &settings, Progress &progress, FileFinder &finder, GalleryFailures &failures);

    // Into a folder that is made for it; on any thread but the main one.
    void exportOneFolderToHTML(
        const ItemRef &container, const QString &path, const GalleryPages::Folder &folder);
    const QSet<quint32> &catalogs() const { return m_catalogs; } // main thread

private:
    GalleryItems itemsOf(const ItemRef &container);
    void makePictures(GalleryItems &items, const QString &path);
    void makePictures(GalleryItem &item, const QString &path);
    QString pathOfOriginal(const VextalItem &item);
    void savePicture(const QImage &picture, const QString &path);
    void save(const QString &path, const QByteArray &content);
    bool makeFolder(const QString &path);
    void copyAssets(const QString &path);
    bool mustStop() const { return m_progress.isCancelled() || m_failures.mustStop(); }

    const GallerySettings &m_settings;
    const GalleryPages m_pages;
    const QStringList m_assets;
    Progress &m_progress;
    FileFinder &m_finder;
    std::mutex m_finding;
    GalleryFailures &m_failures;
    QSet<quint32> m_catalogs;
};
