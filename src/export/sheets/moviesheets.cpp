/*
 * Turns a list of videos into contact sheet files, one video after the other. For each, a decoder
 * is opened, the sheet is drawn and encoded in memory, and only a complete picture is written, so
 * a failed or cancelled video leaves no partial sheet from this code. The settings decide the
 * place: a file that was chosen, a common folder, or the folder of the video. Errors travel back
 * as result codes to the job that runs over the items, while videos that end early still get a
 * sheet and are collected for a separate message.
 */
#include "export/sheets/moviesheets.h"

#include "catalog/changes/itemjob.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/vextalitem.h"
#include "catalog/media/mediainfo.h"
#include "core/feedback/filenotes.h"
#include "core/feedback/passingnotes.h"
#include "core/files/fileengine.h"
#include "core/files/targetfolder.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/pref.h"
#include "export/photos/freenames.h"
#include "export/sheets/sheets.texts.h"
#include "metadata/client/moviegenerators.h"

#include <QBuffer>
#include <QFileInfo>

static const Pref<bool> addsTavrolindSuffix{"MCSAddTavrolindSuffix", false};

const char *extensionOf(SheetFormat format)
{
    // In the order of SheetFormat, whose values are used as the index. The names also serve as
    // format names for QImage::save().
    constexpr const char *extensions[] = {"jpg", "tiff", "png"};
    return extensions[int(format)];
}

bool canMakeContactSheetForFilenameSuffix(const QString &suffix)
{
    return TavMovieThumbnailGenerator::canOpenFileWithSuffix(suffix);
}

bool canMakeContactSheetForItem(const VextalItem &item)
{
    // Files in archives are unpacked to a temporary folder, which is no place for a contact sheet.
    if (item.itemIsFolder() || item.fileIsInsideArchive() || !hasFileToRead(item))
        return false;
    const std::optional<tmMediaInfo> info = item.copyMediaInfoRecord();
    // The suffix alone isn't enough: a file with an unknown or missing suffix is still accepted if
    // the catalog lists it as QuickTime.
    return canMakeContactSheetForFilenameSuffix(item.fileNameSuffix())
        || (info && info->tmmiType == MediaType::QuickTime);
}

static QByteArray encoded(const QImage &sheet, SheetFormat format)
{
    constexpr double quality = 0.8;
    if (format == SheetFormat::Jpeg)
        return jpegData(sheet, quality);
    QByteArray data;
    QBuffer buffer(&data);
    // The format has to be named, because a buffer has no file name from which Qt could derive it.
    // An empty result means failure.
    return sheet.save(&buffer, extensionOf(format)) ? data : QByteArray();
}

static QString folderOfSheet(const QString &movie, const MovieSheets &settings)
{
    // A null string means "not set" for both settings.
    const QString file = settings.file.isNull() ? movie : settings.file;
    return settings.folder.isNull() ? QFileInfo(file).path() : settings.folder;
}

static Result writeSheet(const QByteArray &picture, const QString &movie, const MovieSheets &settings)
{
    if (!settings.file.isNull())
        return feSaveFile(settings.file, picture);
    // Only the last suffix is removed: "Trip.2.mov" gives "Trip.2", and with our own suffix the
    // sheet becomes "Trip.2.tavrolind.jpg".
    const QString folder = folderOfSheet(movie, settings), name = QFileInfo(movie).completeBaseName();
    const QString extension = extensionOf(settings.format);
    const QString film = settings.folder.isNull() ? movie : QString(); // if the sheet gets a place beside it
    // Only we use this suffix, so replacing the file is safe.
    if (settings.folder.isNull() && addsTavrolindSuffix.get())
        return feSaveFileItself(folder + '/' + name + ".tavrolind." + extension, picture, true, film);
    return feSaveFileItself(FreeNames(folder).take(name, extension), picture, false, film);
}

// Sets `*endsEarly` only once the video could be opened, so the caller has to initialize it.
static Result buildVideoContactSheet(
    const QString &movie, const MovieSheets &settings, Progress &frames, bool *endsEarly)
{
    if (!feFileExists(movie))
        return Result::FileNotFound;
    if (!feCanWrite(folderOfSheet(movie, settings))) // check first, because reading the frames takes long
        return Result::WritePermission;
    constexpr int unreadable = Result::EndOfFile; // damaged or unsupported
    TavMovieThumbnailGenerator engine;
    if (engine.setupEngineForFile(movie) || !engine.canReallyGetAThumbnail())
        return unreadable;
    *endsEarly = engine.endsEarly();
    const QImage sheet = contactSheetImage(engine, movie, settings.look, [&frames](int frame) {
        // Frames count from 0, so this is the number of frames already finished when the next one
        // is about to be read.
        frames.setDone(quint64(frame));
        return !frames.isCancelled();
    });
    engine.shutDownEngine(); // free the decoder now, because writing may take long
    // Has to come before the check for a null sheet, because a cancelled sheet is null too and
    // would be reported as an unreadable video.
    if (frames.isCancelled())
        return Result::Cancelled;
    const QByteArray picture = sheet.isNull() ? QByteArray() : encoded(sheet, settings.format);
    return picture.isEmpty() ? Result(unreadable) : writeSheet(picture, movie, settings);
}

bool makeMovieSheets(const ItemList &movies, const MovieSheets &settings)
{
    const ItemJob job = {.title = Text::MakingMovieSheets,
        .operation = Text::ToMakeMovieSheet,
        .use = ItemUse::OnlyReads,
        .stepsOfItem = settings.look.rows * settings.look.columns};
    const TargetFolder target(settings.folder);
    qsizetype made = 0;
    QList<FileNote> incomplete;
    const bool isComplete =
        runOnItems(movies, job, [&](VextalItem &item, const QString &path, Progress &frames) {
            bool endsEarly = false;
            // Checked again for each video, since the drive with the target folder can disappear
            // during a long job.
            const bool isLost = !settings.folder.isNull() && !target.isThere();
            const Result error = isLost ? Result(Result::NoSuchVolume)
                                        : buildVideoContactSheet(path, settings, frames, &endsEarly);
            // Adds 1 for each sheet that was written, as a result of 0 means success.
            made += !error;
            if (!error && endsEarly)
                incomplete << FileNote{item.name()};
            return int(error);
        });
    // Sheets beside their videos have no common folder that could be shown.
    if (!settings.folder.isNull())
        tellWhereFilesAre(made, settings.folder, Text::OneSheetSaved, Text::SheetsSaved);
    tellAboutFiles(incomplete, Text::IncompleteVideoOnSheet, Text::IncompleteVideosOnSheets);
    return isComplete;
}
