#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/text/strings.h"
#include "metadata/audio/id3.h"
#include "metadata/audio/songparsers.h"
#include "metadata/containers/atom.h"
#include "metadata/containers/mediacontainer.h"

#include <QHash>
#include <algorithm>

namespace {
constexpr quint32 usualChannels = 2; // the media information doesn't store this number

// Returns the number of channels that 'esds' passes to the decoder, or 0 if it is unclear. Each descriptor in
// 'esds' is a u8 with its kind, its size in groups of 7 bits, and its content. The innermost one begins with
// 5 bits of profile, 4 bits of sample rate and 4 bits of channels.
quint32 channelsForDecoder(QByteArrayView esds)
{
    enum Kind : quint8 { Stream = 3, Decoder = 4, Sound = 5 };
    ByteReader reader(esds, ByteReader::BigEndian);
    const auto enter = [&](Kind kind) {
        const bool isIt = reader.u8() == kind;
        while (reader.u8() & 0x80) { }
        return isIt && reader.ok();
    };
    reader.skip(4); // version
    if (!enter(Stream))
        return 0;
    reader.skip(3);
    if (!enter(Decoder))
        return 0;
    reader.skip(13);
    if (!enter(Sound))
        return 0;
    constexpr quint32 longProfile = 31, parametricStereo = 29, ownSampleRate = 15, allChannels = 7;
    const quint16 head = reader.u16();
    const quint32 profile = head >> 11, channels = head >> 3 & 15;
    if (profile == longProfile || profile == parametricStereo || (head >> 7 & 15) == ownSampleRate)
        return 0;
    return channels == allChannels ? 8 : channels;
}

// `sound` is the first entry of 'stsd'. It has the number of channels at byte 16, but most programs always
// write 2 there. The value for the decoder is reliable.
quint32 channelCount(const Atom &sound)
{
    constexpr int statedOffset = 16, headSize = 28, losslessOffset = 13;
    const Atom parts = sound.after(headSize);
    const quint32 forDecoder = sound.type() == "alac"
        ? ByteReader(parts.child("alac").after(losslessOffset).bytes(1)).u8()
        : channelsForDecoder(parts.child("esds").bytes());
    return forDecoder ? forDecoder
                      : ByteReader(sound.after(statedOffset).bytes(2), ByteReader::BigEndian).u16();
}

// In kilobits per second, rounded up to a multiple of eight.
quint32 averageBitRate(const QList<Atom> &atoms, double seconds)
{
    constexpr quint32 bytesPerKibibit = 128, step = 8;
    double bytes = 0;
    for (const Atom &atom : atoms)
        bytes += atom.type() == "mdat" ? double(atom.size()) : 0;
    return (wholeNumber(bytes / seconds) / bytesPerKibibit + step - 1) / step * step;
}

// A song made for streaming has its duration only in the fragments after its header.
double secondsOfFragments(const QString &path)
{
    const auto container = MediaContainer::open(path, "mov");
    if (container)
        container->examineTracks();
    return container ? container->duration() : 0;
}

// Returns nothing if the sound is in fragments, or if the file has other tracks, such as chapters. Each
// program arranges those differently.
QByteArray partOfSound(SongFile &file, const Atom &movie, const Atom &samples)
{
    constexpr int firstOffset = 8; // 'stco' begins with a version and a count
    const QByteArray offset = samples.child("stco").after(firstOffset).bytes(4);
    const bool isOnlyTrack = std::ranges::count(movie.children(), "trak", &Atom::type) == 1;
    return isOnlyTrack && !offset.isEmpty() ? file.soundFrom(ByteReader(offset, ByteReader::BigEndian).u32())
                                            : QByteArray();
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
        {"\251ART", &mp3TagsData::artist}, {"\251alb", &mp3TagsData::album},
        {"aART", &mp3TagsData::albumArtist}, {"\251wrt", &mp3TagsData::composer},
        {"\251cmt", &mp3TagsData::comment}, {"cprt", &mp3TagsData::comment},
        {"\251lyr", &mp3TagsData::lyrics}, {"desc", &mp3TagsData::lyrics}, {"\251too", &mp3TagsData::encoder},
        {"ISRC", &mp3TagsData::isrc}};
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

// Players use names such as "Beatles, The" for sorting. They are used only if the song has no other.
void readSortNames(const QList<Atom> &items, mp3TagsData &tags)
{
    mp3TagsData names;
    for (const Atom &item : items) {
        if (item.type() == "sonm")
            names.title = listItemText(item);
        else if (item.type() == "soar")
            names.artist = listItemText(item);
        else if (item.type() == "soal")
            names.album = listItemText(item);
    }
    tags.complete(names);
}

void readItemList(const QList<Atom> &items, const QString &path, mp3TagsData &tags)
{
    for (const Atom &item : items) {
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
    constexpr int firstEntryOffset = 8; // 'stsd' begins with a version and a count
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
    const Atom samples = movie.child("trak/mdia/minf/stbl");
    const Atom sound = samples.child("stsd").after(firstEntryOffset).children().value(0);
    const bool isLossless = sound.type() == "alac";
    song.info.tmmiType = isLossless ? MediaType::AppleLossless : MediaType::Aac;
    const quint32 channels = channelCount(sound);
    song.info.tmmiValue1 = channels == usualChannels ? 0 : channels;
    song.tags.setChannels(channels);
    if (!isLossless && song.seconds > 0)
        song.info.tmmiSortValue2 = averageBitRate(whole.children(), seconds);
    song.tags.duration = song.info.tmmiSortValue1;
    song.tags.bitRate = song.info.tmmiSortValue2;
    song.sound = partOfSound(file, movie, samples);
    const QList<Atom> items = movie.child("udta/meta/ilst").children();
    readItemList(items, file.path(), song.tags);
    readSortNames(items, song.tags);
    return song;
}
