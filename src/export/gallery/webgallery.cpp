#include "export/gallery/webgallery.h"

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/itemsorting.h"
#include "catalog/items/realitem.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/parallel.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/files/fileengine.h"
#include "core/formats/jpegdata.h"
#include "export/gallery/gallery.texts.h"
#include "export/gallery/galleryfoldernames.h"
#include "export/gallery/gallerypictures.h"
#include "metadata/writing/xmpwriter.h"

#include <QFileInfo>
#include <QSet>
#include <QThread>
#include <filesystem>
#include <mutex>
#include <random>

std::span<const char *const> gallerySortKeys()
{
    static const char *const keys[] = {"name", "size", "creationDate", "modificationDate", "fullItemPath",
        "filekind", "starRatingString", "comment", "label", "EXIFCrDate", "mediaDuration", ""};
    return keys;
}

bool isGalleryContainer(const VextalItem &item)
{
    return item.canExpand();
}

namespace {
// What went wrong on any of the threads.
class GalleryFailures {
public:
    void add(int error, const QString &path)
    {
        const std::lock_guard lock(m_mutex);
        if (m_error == Result::Ok) {
            m_error = error;
            m_path = path;
        }
    }
    void addUnreadable(const QString &name)
    {
        TavForceLog(formatText("web gallery: %@ cannot be decoded", {name}));
        const std::lock_guard lock(m_mutex);
        if (m_unreadable++ == 0)
            m_firstUnreadable = name;
    }
    bool mustStop() const { return m_error != Result::Ok; }

    void tell() const
    {
        if (m_error != Result::Ok)
            ioErrorNameRef(Text::ToWriteGallery, m_error, m_path);
        else if (m_unreadable > 0)
            displayMessageAndInformation(Text::UnreadableOriginals(),
                m_unreadable == 1       ? m_firstUnreadable
                    : m_unreadable == 2 ? Text::AndOneMoreFailure(m_firstUnreadable)
                                        : Text::AndMoreFailures(m_firstUnreadable, m_unreadable - 1));
    }

private:
    std::mutex m_mutex;
    std::atomic<int> m_error = Result::Ok;
    QString m_path, m_firstUnreadable;
    qsizetype m_unreadable = 0;
};

// One gallery. It runs on a thread of its own and has the main thread list the items and find their files.
class GalleryExport {
public:
    GalleryExport(
        const GallerySettings &settings, Progress &progress, FileFinder &finder, GalleryFailures &failures)
        : m_settings(settings)
        , m_pages(settings)
        , m_assets(settings.design.assets())
        , m_progress(progress)
        , m_finder(finder)
        , m_failures(failures)
    {
    }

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
    void makeFolder(const QString &path);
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

void GalleryExport::save(const QString &path, const QByteArray &content)
{
    if (m_failures.mustStop())
        return;
    if (const Result error = feSaveFile(path, content))
        m_failures.add(error, path);
}

void GalleryExport::makeFolder(const QString &path)
{
    std::error_code error;
    std::filesystem::create_directories(fileSystemPath(path).constData(), error);
    if (error)
        m_failures.add(fileResult(error.value()), path);
}

void GalleryExport::copyAssets(const QString &path)
{
    for (const QString &name : m_assets) {
        const QString target = path + "/assets/" + name;
        QFile file(m_settings.design.pathOf("assets/" + name));
        if (mustStop() || !file.open(QFile::ReadOnly))
            continue;
        makeFolder(QFileInfo(target).path());
        save(target, file.readAll());
    }
}

void sortArray(ItemList &items, int mode)
{
    if (mode == randomGalleryOrder)
        std::ranges::shuffle(items, std::mt19937(std::random_device()()));
    else if (const auto keys = gallerySortKeys();
             mode >= 0 && size_t(mode) < keys.size() && *keys[size_t(mode)])
        sortItems(items, {{keys[size_t(mode)]}});
}

GalleryItems GalleryExport::itemsOf(const ItemRef &container)
{
    ItemList shown;
    const bool isListed = RunLoop::onMain(
        [&] {
            for (const ItemRef &item : container->subNodes()) {
                const pmrToken real = item->realToken();
                shown << (real.theClass == ItemClass::Item ? VextalItem::itemWithPMRToken(real) : item);
                if (RealItem(*item).hasCatalog())
                    m_catalogs << real.catID;
            }
        },
        true);
    if (!isListed)
        m_progress.cancel();
    const ManyItemReads reads;
    if (m_settings.onlyPhotos)
        shown.removeIf(
            [](const ItemRef &item) { return !isGalleryContainer(*item) && !item->hasPhotoThumbnail(); });
    sortArray(shown, m_settings.sortMode);
    GalleryItems items;
    GalleryFolderNames names;
    for (const ItemRef &item : shown) {
        const QString folder = isGalleryContainer(*item) ? names.nameFor(item->name()) : QString();
        items.push_back({item, int(items.size()) + 1, folder});
    }
    return items;
}

void GalleryExport::savePicture(const QImage &picture, const QString &path)
{
    constexpr double quality = 0.8;
    const QByteArray jpeg = jpegData(picture, quality);
    if (jpeg.isEmpty())
        return m_failures.add(Result::OutOfMemory, path);
    save(path, jpeg);
    if (m_settings.xmpPreset.isEmpty() || mustStop())
        return;
    if (const Result error = xmpWriteMultiple(path, m_settings.xmpPreset))
        m_failures.add(error, path);
}

// One thread asks at a time: while people are asked for a medium, the main thread would ask for the next.
QString GalleryExport::pathOfOriginal(const VextalItem &item)
{
    const std::lock_guard lock(m_finding);
    QString path;
    RunLoop::onMain([&] { path = m_finder.path(item); }, true);
    return path;
}

void GalleryExport::makePictures(GalleryItem &item, const QString &path)
{
    const int thumbnailSize = m_pages.thumbnailSize();
    item.thumbnail = {thumbnailSize, thumbnailSize};
    if (item.isFolder() && m_pages.hasFolderPicture())
        return;
    const GalleryPictures pictures(*item.item, std::max(m_settings.mediaSize, thumbnailSize),
        {[&] { return pathOfOriginal(*item.item); }, [this] { return !mustStop(); }});
    if (mustStop())
        return;
    if (pictures.isOriginalUnreadable())
        m_failures.addUnreadable(item.item->name());
    const QImage large = pictures.ofSize(m_settings.mediaSize);
    const QImage marked = m_settings.watermark ? m_settings.watermark(large) : QImage();
    savePicture(marked.isNull() ? large : marked, path + '/' + item.pictureName());
    const QImage thumbnail = pictures.ofSize(thumbnailSize);
    item.thumbnail = thumbnail.size();
    savePicture(thumbnail, path + '/' + item.thumbnailName());
}

void GalleryExport::makePictures(GalleryItems &items, const QString &path)
{
    std::atomic<size_t> next = 0;
    const size_t threads = qBound<size_t>(1, size_t(QThread::idealThreadCount()), items.size());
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
    makeFolder(path);
    copyAssets(path);
    if (m_failures.mustStop())
        return;
    GalleryItems items = itemsOf(container);
    makePictures(items, path);
    save(path + "/index.html", m_pages.index(folder, items, !mustStop()).toUtf8());
    for (size_t place = 0; place < items.size() && !mustStop(); ++place) {
        const GalleryItem &item = items[place];
        if (item.isFolder())
            exportOneFolderToHTML(item.item, path + '/' + item.folder, {item.item->name(), folder.name});
        else if (m_pages.hasMediaPages())
            save(path + '/' + item.pageName(), m_pages.media(items, place).toUtf8());
    }
}

// After an update the IDs are those of other items.
class UpdateWatch {
public:
    UpdateWatch(const GalleryExport &gallery, Progress &progress)
    {
        Notifications &center = Notifications::center();
        center.observe(Notify::DatabaseWillLoad, &m_observer, [&](const std::any &) { progress.cancel(); });
        center.observe(Notify::CatalogUpdated, &m_observer, [&](const std::any &catalog) {
            const quint32 updated = std::any_cast<pmrToken>(catalog).catID;
            if (!gallery.catalogs().contains(updated))
                return;
            m_updated = updated;
            progress.cancel();
        });
    }
    quint32 updatedCatalog() const { return m_updated; }

private:
    quint32 m_updated = 0;
    QObject m_observer;
};
}

static bool isUsable(const GallerySettings &settings)
{
    switch (GalleryPages(settings).problem()) {
    case GalleryPages::Problem::NoIndex:
        displayMessage(Text::TemplateWithoutIndex(settings.design.title));
        return false;
    case GalleryPages::Problem::NoPlaceForItems:
        displayMessage(Text::IncompleteTemplate(settings.design.title));
        return false;
    case GalleryPages::Problem::None:
        break;
    }
    return true;
}

QString exportWebGalleries(const ItemList &containers, const GallerySettings &settings, const QString &folder)
{
    if (!isUsable(settings))
        return {};
    QString firstPage;
    FileFinder finder;
    GalleryFailures failures;
    quint32 updated = 0;
    for (const ItemRef &each : containers) {
        const ItemRef container = each->copyWithParent({});
        const QString name = container->name();
        GallerySettings own = settings;
        if (own.name.isEmpty())
            own.name = name;
        PanelProgress progress({.title = name, .caption = Text::WritingGallery, .stopButton = Text::Cancel});
        GalleryExport gallery(own, progress, finder, failures);
        const UpdateWatch watch(gallery, progress);
        const QString path = folder + '/' + feGetUniqueFolderName(folder, galleryFolderName(name));
        const int result = runJob(progress, [&](Progress &) {
            gallery.exportOneFolderToHTML(container, path, {own.name, {}});
            return Result::Ok;
        });
        if (feFileExists(path + "/index.html"))
            firstPage = path + "/index.html";
        updated = watch.updatedCatalog();
        if (result != Result::Ok || progress.isCancelled() || failures.mustStop())
            break;
    }
    failures.tell();
    if (updated)
        tellCatalogHasChanged(dbGetCatalogString(updated, CatalogString::Name));
    return firstPage;
}
