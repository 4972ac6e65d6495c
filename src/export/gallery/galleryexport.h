#pragma once

#include "catalog/entries/itemsasseen.h"
#include "core/feedback/progress.h"
#include "export/gallery/galleryfailures.h"
#include "export/gallery/gallerypages.h"

class FileFinder;

// Writes one web gallery on a worker thread. Only the main thread lists the items and finds their files.
class GalleryExport {
public:
    GalleryExport(
        const GallerySettings &settings, Progress &progress, FileFinder &finder, GalleryFailures &failures);

    // Creates the folder `path` if necessary. Call this on any thread but the main one.
    void exportOneFolderToHTML(
        const ItemRef &container, const QString &path, const GalleryPages::Folder &folder);
    const ItemsAsSeen &seen() const { return m_seen; } // its items so far; call this on the main thread

private:
    GalleryItems itemsOf(const ItemRef &container, const QString &path);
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
    ItemsAsSeen m_seen;
};
