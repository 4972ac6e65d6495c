/*
 * Exports photos to new files in one folder. For each photo, workFor() fixes the number and the
 * target name at once and returns a FileWork: its `change` part decodes, tags and saves the
 * picture, and `finish` reports the outcome. What `change` modifies for all photos is atomic or a
 * semaphore, so that several can be exported at once. Names, numbers and the list of damaged
 * photos have no lock, and `change` must not touch them. An error of the whole folder makes
 * isOver() true, which cancels the remaining photos.
 */
#include "export/photos/photoexport.h"

#include "catalog/changes/itemjob.h"
#include "catalog/items/nametemplate.h"
#include "catalog/items/vextalitem.h"
#include "core/feedback/alerts.h"
#include "core/feedback/filenotes.h"
#include "core/feedback/modalprogress.h"
#include "core/feedback/passingnotes.h"
#include "core/files/fileengine.h"
#include "core/files/targetfolder.h"
#include "core/text/textformats.h"
#include "export/photos/freenames.h"
#include "export/photos/pdfpage.h"
#include "export/photos/photos.texts.h"
#include "export/photos/picturepreset.h"
#include "export/watermark/watermarkengine.h"
#include "metadata/pictures/pictureexport.h"
#include "metadata/tags/phototags.h"

#include <QSemaphore>
#include <QThread>

namespace {
const char *extensionOf(PhotoFormat format)
{
    // Indexed by the enum value, so the order must match PhotoFormat.
    constexpr const char *extensions[] = {"JPG", "TIFF", "PNG", "PDF", "HEIC"};
    return extensions[int(format)];
}

PictureFormat pictureFormatOf(PhotoFormat format)
{
    switch (format) {
    case PhotoFormat::Tiff:
        return PictureFormat::Tiff;
    case PhotoFormat::Png:
        return PictureFormat::Png;
    case PhotoFormat::Heic:
        return PictureFormat::Heic;
    // Includes PDF, whose page is wrapped around a JPEG.
    default:
        return PictureFormat::Jpeg;
    }
}

// True if the name is taken or not allowed on this volume. The export can go on with the next photo.
bool isAboutName(int error)
{
    // exportPhoto() takes any other error from saving as one of the whole folder and stops the
    // export.
    return error == EEXIST || error == EINVAL || error == EILSEQ || error == ENAMETOOLONG;
}

// Numbers the photos in their listed order, although the export goes through one catalog after another.
// Photos on media that aren't connected yet come last, and get a number only if people connect the medium.
class Numbering {
public:
    explicit Numbering(const ItemList &items)
    {
        QHash<quint32, bool> isOnline;
        for (const ItemRef &item : items) {
            const quint32 catalog = item->catalogID();
            // Each catalog is asked once, so its photos are treated alike even if the medium comes
            // or goes meanwhile.
            if (!isOnline.contains(catalog))
                isOnline.insert(catalog, item->isOnlineNow());
            // With the photos A1, B1, A2 and only catalog A connected, A1 gets 0 and A2 gets 1. B1
            // gets 2 if its turn comes.
            if (isOnline.value(catalog))
                m_numbers.insert(item.get(), m_next++);
        }
    }
    // Finds the item by its address, so it must be the object from the list. A number given out
    // late isn't remembered, and a second call for that item would return another one.
    quint32 of(const VextalItem &item)
    {
        const auto known = m_numbers.constFind(&item);
        return known == m_numbers.cend() ? m_next++ : *known;
    }

private:
    QHash<const VextalItem *, quint32> m_numbers;
    quint32 m_next = 0;
};

class PhotoExportRun {
public:
    PhotoExportRun(const ItemList &items, const PhotoExport &settings)
        : m_settings(settings)
        , m_template(settings.nameTemplate)
        , m_numbering(items)
        , m_target(settings.folder)
        , m_names(settings.folder)
        , m_decoders(QThread::idealThreadCount())
    {
    }

    FileWork workFor(const VextalItem &item, const QString &path);
    int folderError() const { return m_folderError; }
    int exported() const { return m_exported; }
    const QList<FileNote> &damaged() const { return m_damaged; }

private:
    bool isOver() const { return m_folderError || VXModalProgress::sharedProgress().userDidCancel(); }
    QByteArray pictureOf(const QString &path);
    struct Outcome {
        Result result = Result::Ok;
        bool isDamaged = false;
    };
    Outcome exportPhoto(const QString &path, const QString &target);

    const PhotoExport &m_settings;
    const NameTemplate m_template;
    Numbering m_numbering;
    const TargetFolder m_target;
    FreeNames m_names;
    QSemaphore m_decoders; // limits memory use, because each decoder needs room for a whole photo
    std::atomic<int> m_folderError = Result::Ok; // an error that stops the export, such as a full disk
    std::atomic<int> m_exported = 0;
    QList<FileNote> m_damaged;
};

FileWork PhotoExportRun::workFor(const VextalItem &item, const QString &path)
{
    // Taken before the check below, so a missing file uses up its number and the others keep
    // theirs.
    const quint32 number = m_numbering.of(item);
    if (!feFileExists(path))
        return {.finish = [] { return int(Result::FileNotFound); }};
    const QString name = m_settings.nameTemplate.isNull()
        ? item.nameNoSuffix()
        : PMRStringStripExtension(m_template.newItemName(item, number, m_settings.startNumber));
    // Reserved before the picture is made, so two photos of the same name get different targets
    // even if neither is saved yet.
    const QString target = m_names.take(name, extensionOf(m_settings.format));
    // Shared, because `change` and `finish` are separate functions and one reads what the other
    // has stored.
    const auto outcome = std::make_shared<Outcome>();
    return {.change = [=, this] { *outcome = exportPhoto(path, target); },
        .finish =
            [=, this, shown = item.name()] {
                if (outcome->isDamaged)
                    m_damaged << FileNote{shown};
                return int(outcome->result);
            }};
}

QByteArray PhotoExportRun::pictureOf(const QString &path)
{
    m_decoders.acquire();
    const QSemaphoreReleaser decoder(m_decoders);
    PictureExport wanted{.longestSide = m_settings.longestSide,
        .format = pictureFormatOf(m_settings.format),
        .keepsExif = m_settings.keepsExif,
        .keepsIptc = m_settings.keepsWritten,
        .quality = m_settings.quality,
        .colorSpace = m_settings.colorSpace};
    const TavWatermarkEngine &engine = TavWatermarkEngine::singleton();
    // If no preset has this name, the photo is exported without a watermark. isMarkedAsWanted()
    // runs before the export to ask about that.
    if (engine.hasPresetWithName(m_settings.watermark)) {
        wanted.watermark = [&](const QImage &picture) {
            return engine.watermarkImage(picture, m_settings.watermark);
        };
    }
    return imageDataFromFile(path, wanted, [this] { return !isOver(); });
}

PhotoExportRun::Outcome PhotoExportRun::exportPhoto(const QString &path, const QString &target)
{
    if (isOver())
        return {Result::Cancelled};
    QByteArray picture = pictureOf(path);
    // Must come before the check for an empty picture, so that a photo without data after a stop
    // counts as cancelled and not as damaged.
    if (isOver())
        return {Result::Cancelled}; // decoding can take long, so people may have canceled meanwhile
    if (picture.isEmpty())
        return {Result::EndOfFile}; // damaged or unsupported
    const bool isPdf = m_settings.format == PhotoFormat::Pdf;
    // Comes before the PDF is made, so that readPhotoTags() can find the preset's XMP in the JPEG
    // and pass it on to the document. That's also why a PDF uses the JPEG extension here.
    const Result presetError =
        addPresetToPicture(picture, isPdf ? "JPG" : extensionOf(m_settings.format), m_settings.xmpPreset);
    if (isPdf) {
        const PhotoTags tags = readPhotoTags(picture);
        picture = pdfPageOfJpeg(picture, tags.iccProfile, tags.xmpPacket);
    }
    const Result error =
        m_target.isThere() ? feSaveFileItself(target, picture, false) : Result(Result::NoSuchVolume);
    if (error && !isAboutName(error)) {
        // Kept for one message at the end. This photo only counts as cancelled, so the same error
        // isn't reported for one photo after another.
        m_folderError = error;
        return {Result::Cancelled};
    }
    if (error)
        return {error};
    ++m_exported;
    // The photo is saved even if adding the preset failed.
    return {presetError, isCutOffPhoto(path, [this] { return !isOver(); })};
}
}

bool isMarkedAsWanted(const QString &watermark)
{
    const QString question =
        watermark.isEmpty() ? Text::WatermarkHasNoName() : Text::WatermarkLost(watermark);
    // Null, or a watermark that can be drawn, returns true before confirm() is reached, so people
    // are asked only if something is wrong.
    return watermark.isNull() || TavWatermarkEngine::singleton().canDraw(watermark)
        || confirm(question, Text::WatermarkLostDetails(), Text::Continue);
}

bool exportPhotosDoTheExport(const ItemList &items, const PhotoExport &settings)
{
    if (!isMarkedAsWanted(settings.watermark))
        return false;
    // Must live until the work is done, because the functions from workFor() point to it.
    PhotoExportRun run(items, settings);
    const ItemJob job = {
        .title = Text::ExportPhotos, .operation = Text::ToExportPhoto, .use = ItemUse::OnlyReads};
    const bool isComplete = runOnFiles(
        items, job, [&run](const VextalItem &item, const QString &path) { return run.workFor(item, path); });
    // Shown once for the folder, since exportPhoto() has reported the photos concerned as
    // cancelled.
    if (const int error = run.folderError())
        ioErrorNameRef(Text::ToExportPhotos, error, settings.folder);
    tellAboutFiles(run.damaged(), Text::DamagedPhotoExported, Text::DamagedPhotosExported);
    tellWhereFilesAre(run.exported(), settings.folder, Text::OnePhotoExported, Text::PhotosExported);
    return isComplete;
}
