#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/text/strings.h"
#include "metadata/audio/id3.h"
#include "metadata/audio/songparsers.h"
#include "metadata/containers/atom.h"
#include "metadata/containers/mediacontainer.h"

#include <QHash>

namespace {
// In steps of eight.
quint32 averageBitRate(const QList<Atom> &atoms, double seconds)
{
    constexpr quint32 bytesPerKibibit = 128, step = 8;
    double bytes = 0;
    for (const Atom &atom : atoms)
        bytes += atom.type() == "mdat" ? double(atom.size()) : 0;
    return (wholeNumber(bytes / seconds) / bytesPerKibibit + step - 1) / step * step;
}

// A song made for streaming has its length only in the fragments behind its head.
double secondsOfFragments(const QString &path)
{
    const auto container = MediaContainer::open(path, "mov");
    if (container)
        container->examineTracks();
    return container ? container->duration() : 0;
}

QByteArray listItemValue(const Atom &item, qint64 limit = Atom::usualLimit)
{
    return AtomValue::of(item, limit).value_or(AtomValue()).bytes;
}

QString listItemText(const Atom &item)
{
    const QString text = PMRStringFromUTF8(listItemValue(item));
    return isPlayersOwnText(text) ? QString() : text;
}

void readNumberOfCount(const Atom &item, quint16 *number, quint16 *count)
{
    const QByteArray value = listItemValue(item);
    ByteReader reader(value, ByteReader::BigEndian);
    reader.skip(2);
    *number = reader.u16();
    *count = reader.u16();
}

void readListItem(const Atom &item, mp3TagsData &tags)
{
    static const QHash<QByteArray, QString mp3TagsData::*> texts = {{"\251nam", &mp3TagsData::title},
        {"sonm", &mp3TagsData::title}, {"\251ART", &mp3TagsData::artist}, {"soar", &mp3TagsData::artist},
        {"\251alb", &mp3TagsData::album}, {"soal", &mp3TagsData::album}, {"aART", &mp3TagsData::albumArtist},
        {"\251wrt", &mp3TagsData::composer}, {"\251cmt", &mp3TagsData::comment},
        {"cprt", &mp3TagsData::comment}, {"\251lyr", &mp3TagsData::lyrics}, {"desc", &mp3TagsData::lyrics},
        {"\251too", &mp3TagsData::encoder}, {"ISRC", &mp3TagsData::isrc}};
    const auto number = [&] { return ByteReader(listItemValue(item), ByteReader::BigEndian).u16(); };
    const QByteArray type = item.type();
    if (const auto text = texts.value(type))
        addTagText(tags.*text, listItemText(item));
    else if (type == "\251gen")
        tags.genre = listItemText(item);
    else if (type == "gnre")
        tags.genre = mp3LoadGenreString(number());
    else if (type == "\251day")
        tags.year = tagNumber(listItemText(item).left(4));
    else if (type == "trkn")
        readNumberOfCount(item, &tags.track, &tags.trackCount);
    else if (type == "disk")
        readNumberOfCount(item, &tags.discNumber, &tags.discCount);
    else if (type == "tmpo")
        tags.tempo = number();
}

void readItemList(const Atom &list, const QString &path, mp3TagsData &tags)
{
    for (const Atom &item : list.children()) {
        if (item.type() != "covr") {
            readListItem(item, tags);
        } else if (item.size() < smallestCover) {
            TavLog("ReadCoverArt error -1 for file " + path);
            return;
        } else if (tags.cover.isEmpty()) {
            tags.cover = listItemValue(item, SongFile::longestRead);
        }
    }
}
}

std::optional<Song> aacGetFileInfo(SongFile &file)
{
    constexpr int firstFormatOffset = 12; // in 'stsd': a version, a count, the first entry's size
    if (file.read(4, 4) != "ftyp")
        return {};
    const Atom whole = Atom::wholeFile(file.device());
    const Atom movie = whole.child("moov");
    const auto times = AtomTimes::decode(movie.child("mvhd").bytes());
    if (!times)
        return {};
    const double seconds =
        times->duration == 0 && movie.child("mvex") ? secondsOfFragments(file.path()) : times->duration;

    Song song;
    song.setSeconds(wholeNumber(seconds));
    const bool isLossless =
        movie.child("trak/mdia/minf/stbl/stsd").after(firstFormatOffset).bytes(4) == "alac";
    song.info.tmmiType = isLossless ? MediaType::AppleLossless : MediaType::Aac;
    if (!isLossless && song.seconds > 0)
        song.info.tmmiSortValue2 = averageBitRate(whole.children(), seconds);
    song.tags.duration = song.info.tmmiSortValue1;
    song.tags.bitRate = song.info.tmmiSortValue2;
    readItemList(movie.child("udta/meta/ilst"), file.path(), song.tags);
    return song;
}
