/*
 * Makes the placemarks on the calling thread and the pictures on a thread pool, then zips both.
 * gpsExportToKMZ() sets up a run with a temporary folder, runWithPanel() feeds it the items, and
 * pack() waits for the pool, adds the KML document and compresses the folder. The picture tasks
 * return nothing: they leave errors in a shared atomic value, which is checked before each new
 * item and again after the wait.
 */
#include "export/kmz/kmzexport.h"

#include "catalog/changes/itemjob.h"
#include "catalog/items/realitem.h"
#include "core/feedback/alerts.h"
#include "core/feedback/filenotes.h"
#include "core/feedback/job.h"
#include "core/feedback/panelprogress.h"
#include "core/files/temporaryfolder.h"
#include "core/files/unflushedfile.h"
#include "core/formats/imagedata.h"
#include "core/formats/jpegdata.h"
#include "core/formats/zipfile.h"
#include "export/kmz/kmz.texts.h"
#include "export/kmz/placemark.h"
#include "export/photos/photos.texts.h"
#include "metadata/client/helperpicture.h"
#include "metadata/pictures/pictureexport.h"

#include <QDir>
#include <QFileInfo>
#include <QSemaphore>
#include <QThread>
#include <QThreadPool>
#include <map>
#include <mutex>

namespace {
constexpr int iconSize = 40;
constexpr double iconQuality = 0.2, previewQuality = 0.3;

QByteArray pictureWithin(int longestSide, const QImage &image, double quality)
{
    if (std::max(image.width(), image.height()) <= longestSide)
        return jpegData(image, quality);
    // Whole-number scaling can bring the short side to 0: 4000 x 20 within 40 gives 40 x 0. The
    // lower bound makes that 40 x 1, as an image without height can't be saved.
    const QSize size = image.size().scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1});
    return jpegData(image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), quality);
}

// Creates the placemarks one by one while all cores make the pictures.
class KmzRun {
public:
    KmzRun(const ItemList &items, const KmzExport &settings);
    // Queued tasks use the members through `this`, so they must end first, even if pack() was
    // never reached.
    ~KmzRun() { m_threads.waitForDone(); }

    Result add(const VextalItem &item);
    Result pack(); // waits until all pictures are done
    Result error() const { return m_error.load(); } // the reason why the export stopped
    const QList<FileNote> &damaged() const { return m_damaged; } // complete after pack()

private:
    struct Source {
        QString name;
        QString path; // null if the original is unavailable
        QByteArray stored;
    };

    void save(const QString &name, const QByteArray &content);
    void makePictures(const Source &source, const QString &name);

    const KmzExport &m_settings;
    const TemporaryFolder m_folder;
    // The key is the address, so add() must get the very objects of the list. An unknown address
    // would yield 0, the number of the first item.
    QHash<const VextalItem *, qsizetype> m_numbers; // the original order
    // Sorted by number, so the document follows the list in whatever order the items come.
    std::map<qsizetype, QString> m_placemarks;
    std::mutex m_mutex;
    QList<FileNote> m_damaged;
    std::atomic<int> m_error = Result::Ok;
    // Limits the tasks that wait or run to two per core, because each holds a stored thumbnail in
    // memory.
    QSemaphore m_free;
    QThreadPool m_threads;
};

KmzRun::KmzRun(const ItemList &items, const KmzExport &settings)
    : m_settings(settings)
    , m_free(2 * QThread::idealThreadCount())
{
    for (qsizetype i = 0; i < items.size(); ++i)
        m_numbers.insert(items[i].get(), i);
    const QDir folder(m_folder.path());
    if (m_folder.path().isNull() || !folder.mkdir("thumbnails") || !folder.mkdir("images"))
        m_error = Result::WritePermission;
}

void KmzRun::save(const QString &name, const QByteArray &content)
{
    if (content.isEmpty())
        return; // the placemark has no picture
    if (const Result error = saveUnflushed(m_folder.path() + '/' + name, content))
        m_error = error;
}

void KmzRun::makePictures(const Source &source, const QString &name)
{
    // One loaded image serves both pictures, so the larger size counts: 320 by default, 40 without
    // previews.
    const int size = std::max(iconSize, m_settings.previewSize);
    QImage image = source.path.isNull() ? QImage() : loadImageFromURL(source.path, size).image;
    if (!image.isNull() && isCutOffPhoto(source.path)) {
        const std::lock_guard lock(m_mutex);
        m_damaged << FileNote{source.name};
    }
    if (image.isNull())
        image = storedPicture(source.stored);
    if (image.isNull())
        return;
    save("thumbnails/" + name, pictureWithin(iconSize, image, iconQuality));
    if (m_settings.previewSize > 0)
        save("images/" + name, pictureWithin(m_settings.previewSize, image, previewQuality));
}

Result KmzRun::add(const VextalItem &item)
{
    // This result just stops the pass over the items. The real reason stays in error().
    if (m_error)
        return Result::Cancelled;
    if (!RealItem(item).isItem() || !item.geotag())
        return Result::Ok;
    const qsizetype number = m_numbers.value(&item);
    const QString picture = QString::number(number) + ".jpg";
    m_placemarks[number] =
        KmlPlacemark{picture, m_settings.previewSize > 0, m_settings.addsMetadata}.of(item);
    m_free.acquire();
    // The item's values are read here and copied into the task, so the other threads don't need
    // the item itself.
    m_threads.start(
        [this, picture, source = Source{item.name(), item.POSIXPathIfOnline(), item.photoThumbnailData()}] {
            makePictures(source, picture);
            m_free.release();
        });
    return Result::Ok;
}

Result KmzRun::pack()
{
    m_threads.waitForDone();
    const QFileInfo target(m_settings.path);
    QStringList placemarks;
    for (const auto &[number, placemark] : m_placemarks)
        placemarks << placemark;
    // All pictures are in the folder by now, and this completes it. For "trip.2.kmz", the document
    // is "trip.2.kml".
    save(target.completeBaseName() + ".kml", kmlDocument(target.fileName(), placemarks));
    return m_error ? error() : compressToZIPFile(m_folder.path(), m_settings.path, false);
}
}

// Returns Result::Cancelled if an update has found other files in their places. People have already been told
// in that case.
static Result runWithPanel(KmzRun &run, const ItemList &items, const QString &name)
{
    PanelProgress progress({.title = name, .total = quint64(items.size())});
    const ItemJob job = {.title = Text::KmzExport,
        .operation = Text::ToExportKmz,
        .files = ItemJob::Files::Untouched,
        .use = ItemUse::OnlyReads};
    quint64 done = 0;
    const bool wereAllSeen = runOnItems(items, job, [&](const VextalItem &item, const QString &) {
        progress.setDone(done++);
        return int(run.add(item));
    });
    // This test comes first, because add() answers with Result::Cancelled after a failed write,
    // which would hide the real error.
    if (run.error())
        return run.error();
    // If people pressed Stop, the items added so far are still packed below.
    if (!wereAllSeen && !progress.isCancelled())
        return Result::Cancelled;
    return runJob(progress, [&run](Progress &) { return int(run.pack()); });
}

bool gpsExportToKMZ(const ItemList &items, const KmzExport &settings)
{
    if (items.isEmpty())
        return false;
    KmzRun run(items, settings);
    const Result error =
        run.error() ? run.error() : runWithPanel(run, items, QFileInfo(settings.path).fileName());
    if (error && error != Result::Cancelled)
        ioErrorNameRef(Text::ToExportKmz, error, settings.path);
    // Without an error, pack() has run, so the list is complete and no task changes it any more.
    if (!error)
        tellAboutFiles(run.damaged(), Text::DamagedPhotoExported, Text::DamagedPhotosExported);
    return error == Result::Ok;
}
