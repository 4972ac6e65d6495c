/*
 * Answers requests about a single video: its metadata with a thumbnail, its encoded facts, or one
 * frame as JPEG. Each request opens the file anew as an OpenFilm, which settles the way of reading
 * before anything else happens. recordsOf() follows that way to fill the records, and pictureOf()
 * chooses between contact sheet, cover and still frame. The records have to be read before the
 * picture, because they bring the cover, the only picture for clips without a Movie.
 */
#include "metadata/movies/movieproducer.h"

#include "core/base/log.h"
#include "core/formats/imagedata.h"
#include "core/formats/jpegdata.h"
#include "metadata/client/ffmpegconnector.h"
#include "metadata/client/movieformats.h"
#include "metadata/client/movieprefs.h"
#include "metadata/movies/minicontactsheet.h"
#include "metadata/movies/moviereading.h"
#include "metadata/readers/readers.h"

namespace {
constexpr quint32 largestStill = 65535;

// An open video and the way to read it. For clips from cinema cameras, `frames` is null.
struct OpenFilm {
    explicit OpenFilm(const QString &path)
        : way(movieFormatOf(path).way)
    {
        // The other ways have their own readers, so `frames` stays null for them.
        if (way != MovieFormat::QuickTime && way != MovieFormat::Container)
            return;
        frames = Movie::open(path, Prefs::readVideoProfileNames.get() ? Movie::IntoCodecs : Movie::AtHead);
        if (!frames && way == MovieFormat::QuickTime)
            TavLog("Can't open video file " + path);
        // The content decides, not the name. A file that can't be opened becomes a container as
        // well, because the QuickTime reader dereferences `frames`, while the container reader
        // accepts null.
        if (!frames || !hasQuickTimeFormat(*frames))
            way = MovieFormat::Container;
        if (way == MovieFormat::QuickTime)
            takeSizeOfTrackHeader(*frames);
    }

    MovieFormat::Way way;
    std::unique_ptr<Movie> frames;
};

MovieRecords recordsOf(const OpenFilm &film, const QString &path)
{
    MovieRecords records;
    switch (film.way) {
    case MovieFormat::QuickTime:
        miReadAVFoundationMetadata(*film.frames, records);
        break;
    case MovieFormat::Container:
        getContainerMetadata(film.frames.get(), path, records);
        break;
    case MovieFormat::Red:
        miSimpleReadREDVideoFileInfo(path, records);
        break;
    case MovieFormat::BlackmagicRaw:
        miSimpleReadBRAWVideoFileInfo(path, records);
        break;
    case MovieFormat::ExifTool:
        // The preview takes the place of a cover, so pictureOf() finds it there.
        records.cover = miReadEXIFToolVideoFiles(path, records);
        break;
    }
    return records;
}

QImage frameOfPeoplesFfmpeg(const Movie &movie)
{
    const ffmpegConnector &ffmpeg = ffmpegConnector::sharedManager();
    const QImage frame =
        ffmpeg.isPeoplesOwn() ? ffmpeg.getOnlyThumbnailFor(movie.path(), Movie::formats) : QImage();
    if (frame.isNull())
        return {};
    // Corrects the proportions without exceeding the frame on either side: a frame of 640 x 480
    // from a movie of 1920 x 1080 becomes 640 x 360.
    return frame.scaled(movie.size().scaled(frame.size(), Qt::KeepAspectRatio), Qt::IgnoreAspectRatio,
        Qt::SmoothTransformation);
}

QImage stillFrameOf(const OpenFilm &film, int size)
{
    constexpr double withoutPercent = 10; // seconds
    Movie &movie = *film.frames;
    const double duration = movie.container().duration();
    // 25 percent of 120 seconds is second 30. With 0 percent, only containers of more than 10
    // seconds move on to second 10; QuickTime videos show their beginning.
    double seconds = duration * Prefs::movieStillPercent.get() / 100;
    if (Prefs::movieStillPercent.get() == 0 && film.way == MovieFormat::Container
        && duration > withoutPercent)
        seconds = withoutPercent;
    QImage still = movie.stillAt(seconds, size);
    // The chosen time may have no readable frame, for example if the duration is wrong. At 0
    // seconds this would only repeat the first attempt.
    if (still.isNull() && seconds > 0)
        still = movie.frameAt(0, size);
    if (still.isNull())
        still = frameOfPeoplesFfmpeg(movie);
    return still;
}

// In QuickTime videos, a cover has priority over a contact sheet, and contact sheets are made only in full
// size.
QImage pictureOf(const OpenFilm &film, const QByteArray &coverFile, int size, bool wantsSheet)
{
    // The setting that ignores covers doesn't count here, because no frame could replace the
    // picture.
    if (!film.frames)
        return imageFromData(coverFile, size);
    const QImage cover =
        coverFile.isEmpty() || Prefs::ignoreVideoCoverArt.get() ? QImage() : imageFromData(coverFile, size);
    if (film.way == MovieFormat::QuickTime && (!cover.isNull() || size < miniContactSheetWidth))
        wantsSheet = false;
    // In containers, a sheet comes before the cover. If the video is too short for one or a frame
    // is missing, the cover or a still follows.
    if (const QImage sheet = wantsSheet ? miAVGetMiniContactSheet(*film.frames) : QImage(); !sheet.isNull())
        return sheet;
    return cover.isNull() ? stillFrameOf(film, size) : cover;
}
}

int trThumbGetVideoThumbAndMetaData(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    constexpr double quality = 0.2;
    const OpenFilm film(path);
    MovieRecords records = recordsOf(film, path);
    miReadVeridaneTaggerFile(path, records.details);
    // Durations are later cut to whole seconds, so a clip of 0.4 seconds would be listed with 0.
    if (double &duration = records.facts.duration; film.way == MovieFormat::QuickTime && duration > 0)
        duration = std::max(duration, 1.0);
    // A size of 0 asks for the metadata alone. The limit is applied before the conversion, so that
    // a huge number can't become a negative int.
    if (const int size = int(std::min(param.videoThumbSize, largestStill))) {
        const QImage picture = pictureOf(film, records.cover, size, param.videoContactSheet == 1);
        result->visualThumbnail = scaledJPEGDatafor(picture, size, quality);
        if (film.frames && result->visualThumbnail.isEmpty())
            TavLog("No thumbnail for " + path);
    }
    // The type depends on the path alone, even if OpenFilm has changed the way of reading.
    packMovieRecords(std::move(records), movieFormatOf(path).type, result);
    return 0;
}

QByteArray movieProperties(const QString &path)
{
    constexpr int anySize = 64;
    const OpenFilm film(path);
    MovieFacts facts = recordsOf(film, path).facts;
    // Decodes a frame to find out, because a track may exist without a usable decoder. Only
    // success counts, so the picture can be tiny.
    facts.hasFrames = film.frames && !film.frames->frameAt(0, anySize).isNull();
    // A decoder needs the position that endsEarly() moves.
    const auto another = facts.hasFrames ? Movie::open(path) : nullptr;
    facts.endsEarly = another && another->container().endsEarly();
    return facts.size.isEmpty() ? QByteArray() : facts.encode();
}

QByteArray movieFrame(const QString &path, double seconds, quint32 longestSide)
{
    constexpr double quality = 0.95; // high, because the frame becomes part of another picture
    const OpenFilm film(path);
    if (!film.frames)
        return {};
    // 0 stands for the full size, since frames are never enlarged to reach the limit.
    const int size = int(longestSide == 0 ? largestStill : std::min(longestSide, largestStill));
    return jpegData(film.frames->frameAt(seconds, size), quality);
}
