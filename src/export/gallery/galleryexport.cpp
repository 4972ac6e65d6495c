/*
 * Writes a gallery folder by folder: it makes the folder, copies the assets, lists the items,
 * saves their pictures on several threads, then saves the pages and descends into subfolders.
 * Listing items and finding originals run on the main thread while the worker waits. Pictures come
 * before pages, because makePictures stores the thumbnail sizes that the pages print. Cancelling
 * or a failed volume ends the work at the next check, while other errors are collected and the
 * export goes on.
 */
#include "export/gallery/galleryexport.h"

#include "catalog/items/containers.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/itemsorting.h"
#include "core/base/log.h"
#include "core/base/parallel.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/formats/jpegdata.h"
#include "export/gallery/galleryfoldernames.h"
#include "export/gallery/gallerypictures.h"
#include "export/gallery/webgallery.h"
#include "export/photos/picturepreset.h"

#include <QFileInfo>
#include <QThread>
#include <filesystem>
#include <random>

// Keeps references to all four arguments, so they must outlive the export. The list of assets is
// read once, because every folder gets its own copy of them.
GalleryExport::GalleryExport(
    const GallerySettings &settings, Progress &progress, FileFinder &finder, GalleryFailures &failures)
    : m_settings(settings)
    , m_pages(settings)
    , m_assets(settings.design.assets())
    , m_progress(progress)
    , m_finder(finder)
    , m_failures(failures)
{
}

void GalleryExport::save(const QString &path, const QByteArray &content)
{
    // Cancelling isn't checked here, so a picture or page that is already finished is still
    // written.
    if (m_failures.mustStop())
        return;
    if (const Result error = feSaveFile(path, content))
        m_failures.addUnwritten(error, path);
}

bool GalleryExport::makeFolder(const QString &path)
{
    std::error_code error;
    // The return value is false for a folder that exists already, so only `error` tells whether
    // the folder can be used. Missing parent folders are created too.
    std::filesystem::create_directories(fileSystemPath(path).constData(), error);
    if (!error)
        return true;
    m_failures.addMissingFolder(error, path);
    return false;
}

void GalleryExport::copyAssets(const QString &path)
{
    for (const QString &name : m_assets) {
        if (mustStop())
            return;
        const QString target = path + "/assets/" + name;
        QFile file(m_settings.design.pathOf("assets/" + name)); // can be one of our own resources
        const QByteArray content = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
        // An asset may be empty, so the state of the file decides and not its content. An
        // unreadable asset is noted and the next one is copied.
        if (file.error() != QFile::NoError)
            m_failures.addUnreadAsset(file.fileName());
        else if (makeFolder(QFileInfo(target).path()))
            save(target, content);
    }
}

// A mode outside the list, or an order without a getter, keeps the order in which the container
// lists its items.
static void sortArray(ItemList &items, int mode)
{
    if (mode == randomGalleryOrder)
        std::ranges::shuffle(items, std::mt19937(std::random_device()()));
    else if (const auto orders = galleryOrders();
             mode >= 0 && size_t(mode) < orders.size() && orders[size_t(mode)].getter)
        sortItems(items, {{orders[size_t(mode)].getter}});
}

// Numbers are given after filtering and sorting, so they follow the order on the page, starting at
// 1. Containers take a number too: with a folder first, the photo after it is 2.
GalleryItems GalleryExport::itemsOf(const ItemRef &container, const QString &path)
{
    ItemList shown;
    const bool isListed = RunLoop::onMain(
        [&] {
            for (const ItemRef &item : contentsOf(*container)) {
                const pmrToken real = item->realToken();
                // An entry that stands for a real item is replaced by that item. Only real items
                // are added to m_seen, and this happens on the main thread, where seen() is read.
                shown << (real.theClass == ItemClass::Item ? VextalItem::itemWithPMRToken(real) : item);
                if (real.theClass == ItemClass::Item)
                    m_seen.add(real.catID, real.catItemID);
            }
        },
        true);
    // Without the list, the folder would look empty. Cancelling keeps the caller from writing an
    // index for it.
    if (!isListed)
        m_progress.cancel();
    // Containers stay even without a thumbnail, otherwise their whole subfolder would be missing.
    if (m_settings.onlyPhotos)
        shown.removeIf(
            [](const ItemRef &item) { return !isGalleryContainer(*item) && !item->hasPhotoThumbnail(); });
    sortArray(shown, m_settings.sortMode);
    GalleryItems items;
    // One object for each page: names must differ within a folder but may recur in others. The
    // first item with a name gets it without a number.
    GalleryFolderNames names(path);
    for (const ItemRef &item : shown) {
        const QString folder = isGalleryContainer(*item) ? names.nameFor(item->name()) : QString();
        items.push_back({item, int(items.size()) + 1, folder});
    }
    return items;
}

void GalleryExport::savePicture(const QImage &picture, const QString &path)
{
    constexpr double quality = 0.8;
    QByteArray jpeg = jpegData(picture, quality);
    if (jpeg.isEmpty())
        return m_failures.addUnwritten(Result::OutOfMemory, path);
    // A picture that can't take the preset is noted and still saved without it.
    if (const Result error = addPresetToPicture(jpeg, "JPG", m_settings.xmpPreset))
        m_failures.addWithoutPreset(error, path);
    save(path, jpeg);
}

// Only one thread at a time may ask for a file. Otherwise, while one question for a missing medium is open,
// the main thread would ask the next.
QString GalleryExport::pathOfOriginal(const VextalItem &item)
{
    // The lock is held while the main thread runs `find`, so code on the main thread must never
    // lock m_finding, or both would wait forever.
    const std::lock_guard lock(m_finding);
    QString path;
    const auto find = [&] {
        // If this is false, `path` stays empty.
        if (hasFileToRead(item)) // otherwise, the thumbnail is used
            path = m_finder.path(item);
    };
    RunLoop::onMain(find, true);
    return path;
}

void GalleryExport::makePictures(GalleryItem &item, const QString &path)
{
    const int thumbnailSize = m_pages.thumbnailSize();
    // This square is what the pages use if the method returns early, for example for a folder that
    // is shown with the template's picture. Otherwise the real size replaces it below.
    item.thumbnail = {thumbnailSize, thumbnailSize};
    if (item.isFolder() && m_pages.hasFolderPicture())
        return;
    // Loaded once for both sizes, hence the larger one: with media of 200 and thumbnails of 320,
    // it asks for 320.
    const GalleryPictures pictures(*item.item, std::max(m_settings.mediaSize, thumbnailSize),
        {[&] { return pathOfOriginal(*item.item); }, [this] { return !mustStop(); }});
    if (mustStop())
        return;
    // Both cases are only noted, and the pictures are saved all the same.
    if (pictures.isOriginalUnreadable())
        m_failures.addUnreadable(item.item->name());
    else if (pictures.isOriginalCutOff())
        m_failures.addDamaged(item.item->name());
    const QImage large = pictures.ofSize(m_settings.mediaSize);
    // Only the large picture is marked. The thumbnail is made from `pictures` again and stays
    // without a watermark.
    const QImage marked = m_settings.watermark ? m_settings.watermark(large) : QImage();
    savePicture(marked.isNull() ? large : marked, path + '/' + item.pictureName());
    const QImage thumbnail = pictures.ofSize(thumbnailSize);
    item.thumbnail = thumbnail.size();
    savePicture(thumbnail, path + '/' + item.thumbnailName());
}

void GalleryExport::makePictures(GalleryItems &items, const QString &path)
{
    // Each thread claims a place with `next++`, so no two threads work on the same item and they
    // can write to `items` without a lock.
    std::atomic<size_t> next = 0;
    // Three items on eight cores need three threads, and an empty folder needs none.
    const size_t threads = std::min(size_t(QThread::idealThreadCount()), items.size());
    // The total covers this folder only, so progress starts again with each subfolder.
    m_progress.setTotal(items.size());
    runInParallel(threads, [&](size_t) {
        const ManyItemReads reads;
        for (size_t place; !mustStop() && (place = next++) < items.size();) {
            m_progress.setItemName(items[place].item->name());
            m_progress.setDone(place);
            makePictures(items[place], path);
        }
    });
}

void GalleryExport::exportOneFolderToHTML(
    const ItemRef &container, const QString &path, const GalleryPages::Folder &folder)
{
    // This skips the folder with everything below it. Its siblings are still exported unless the
    // error stops the export.
    if (!makeFolder(path))
        return;
    copyAssets(path);
    if (m_failures.mustStop())
        return;
    GalleryItems items = itemsOf(container, path);
    makePictures(items, path);
    // Otherwise the index would be written with links to pictures that were never saved.
    if (mustStop())
        return;
    save(path + "/index.html", m_pages.index(folder, items).toUtf8());
    for (size_t place = 0; place < items.size() && !mustStop(); ++place) {
        const GalleryItem &item = items[place];
        // This folder's name becomes the parent of the next one, which gives the subfolder its
        // link upwards.
        if (item.isFolder())
            exportOneFolderToHTML(item.item, path + '/' + item.folder, {item.item->name(), folder.name});
        else if (m_pages.hasMediaPages())
            save(path + '/' + item.pageName(), m_pages.media(items, place).toUtf8());
    }
}
