#include "metadata/movies/moviereading.h"

#include "catalog/records/catalogprefs.h"
#include "catalog/records/exifvalues.h"
#include "core/base/bytes.h"
#include "core/formats/zlibdata.h"
#include "core/text/stringutils.h"
#include "metadata/client/movieprefs.h"
#include "metadata/movies/makerdata.h"
#include "metadata/movies/moviesidecars.h"
#include "metadata/movies/movietracks.h"
#include "metadata/movies/quicktimekeys.h"

#include <QBuffer>
#include <QFile>

namespace {
// The 'moov' atom of a video and the file it is read from. Empty if the video isn't a QuickTime or MPEG-4
// file.
class MovieAtom {
public:
    explicit MovieAtom(const Movie &movie)
        : m_file(movie.path())
    {
        if (movie.container().isFormat("mov") && m_file.open(QFile::ReadOnly))
            m_atom = Atom::wholeFile(m_file).child("moov");
        if (const Atom packed = m_atom.child("cmov/cmvd"))
            unpack(packed);
    }
    const Atom &operator*() const { return m_atom; }
    const Atom *operator->() const { return &m_atom; }

private:
    // Videos made for slow connections have a compressed 'moov' inside 'moov', after a u32 with its length.
    void unpack(const Atom &packed)
    {
        constexpr qint64 lengthSize = 4, largest = 64 << 20;
        m_unpacked.setData(zlibUnpacked(packed.after(lengthSize).bytes(largest), largest));
        m_unpacked.open(QBuffer::ReadOnly);
        m_atom = Atom::wholeFile(m_unpacked).child("moov");
    }

    QFile m_file;
    QBuffer m_unpacked;
    Atom m_atom;
};

// 'tkhd' ends with width and height as 16.16 fixed-point numbers.
QSize sizeInTrackHeader(const Atom &moov, int track)
{
    constexpr int bothSides = 8;
    QList<Atom> tracks = moov.children();
    tracks.removeIf([](const Atom &atom) { return atom.type() != "trak"; });
    const Atom header = tracks.value(track).child("tkhd");
    const QByteArray sides = header.after(header.size() - bothSides).bytes();
    ByteReader reader(sides, ByteReader::BigEndian);
    const int width = int(reader.u32() >> 16);
    return {width, int(reader.u32() >> 16)};
}

TMTime creationDateOf(const Atom &moov)
{
    constexpr qint64 secondsUpTo1970 = 2'082'844'800, latest = qint64(1) << 36;
    const auto times = AtomTimes::decode(moov.child("mvhd").bytes());
    if (!times || times->made == 0 || times->made > latest)
        return 0;
    return convDarwinTimeToTamblorTime(qint64(times->made) - secondsUpTo1970);
}

void readXmpBesideItems(const QList<MovieItem> &items, const QString &path, MovieRecords &records)
{
    const bool hasXmp =
        std::ranges::any_of(items, [](const MovieItem &item) { return item.key() == "XMP_"; });
    const bool looksInside = !hasXmp && Prefs::internalMovieXMP.get() == 1
        && (stringEndsWith(path, ".mp4", false) || stringEndsWith(path, ".m4v", false));
    catalogAddXMPDataFromPath(
        path, records.xmpTargets(), looksInside ? EmbeddedXmp::Read : EmbeddedXmp::Ignore);
}

void readQuickTimeTracks(const Movie &movie, MovieRecords &records)
{
    readMovieTracks(movie, quickTimeCodes, records);
    records.wholeFrameRate = int(records.facts.frameRate);
    // The time code is "00:57:36:15", or has a semicolon for drop-frame time.
    QString &timeCode = records.facts.timeCode;
    if (const qsizetype last = std::max(timeCode.lastIndexOf(':'), timeCode.lastIndexOf(';')); last >= 0)
        timeCode[last] = '.';
}
}

bool hasQuickTimeFormat(const Movie &movie)
{
    return std::ranges::any_of(std::array{"mov", "mpeg", "mpegts", "mpegvideo", "dv"},
        [&](const char *format) { return movie.container().isFormat(format); });
}

// If the header only repeats the coded size, the sample description has the pixel aspect ratio.
void takeSizeOfTrackHeader(Movie &movie)
{
    const AVCodecParameters &coded = *movie.video().codecpar;
    const QSize size = sizeInTrackHeader(*MovieAtom(movie), movie.video().index);
    if (!size.isEmpty() && size != QSize(coded.width, coded.height))
        movie.setNaturalSize(size);
}

void miReadAVFoundationMetadata(const Movie &movie, MovieRecords &records)
{
    const QString &path = movie.path();
    readQuickTimeTracks(movie, records);
    records.setBitRate(double(bitRateOfVideo(movie)) / 1000);

    const MovieAtom moov(movie);
    const QList<MovieItem> items = MovieItem::allOf(*moov);
    if (items.isEmpty() && stringEndsWith(path, ".mp4", false))
        miAVReadMoreMP4Metadata(path, records);
    readQuickTimeItems(items, records);
    miReadKYNOMetadata(path, records.iptc, records.exif);
    // XMP contains what people have edited here, so it comes last and replaces all other texts.
    readXmpItems(items, path, records);
    readXmpBesideItems(items, path, records);
    completeExif(records.exif, readClipSidecar(path));
    if (!exifHasCaptureDate(records.exif))
        records.exif.exifDateTime = creationDateOf(*moov);
    if (records.iptc.iccProfile.isEmpty() && Prefs::readVideoProfileNames.get())
        records.iptc.iccProfile = colorProfileName(*movie.video().codecpar);
}

void miSimpleReadBRAWVideoFileInfo(const QString &path, MovieRecords &records)
{
    catalogAddXMPDataFromPath(path, records.xmpTargets(), EmbeddedXmp::Ignore);
    const std::unique_ptr<Movie> movie = Movie::open(path);
    if (!movie)
        return;
    readMovieTracks(*movie, quickTimeCodes, records);
    records.wholeFrameRate = int(records.facts.frameRate);
    records.facts.videoCodec = 0; // for this format, the code only tells the quality
    readBlackmagicRawItems(MovieItem::allOf(*MovieAtom(*movie)), records);
}
