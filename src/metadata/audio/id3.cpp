// An ID3v2 tag, big-endian:
//    0  "ID3"    3  u8  version    5  u8  flags    6  4 x 7 bits  size without this header
//   10  an extended header if flagged, the frames, zeros
// In version 2.2, a frame begins with three letters and a 24-bit size. In later versions, it begins with four
// letters, a size (32 bits in 2.3, 4 x 7 bits in 2.4) and two bytes of flags.
#include "metadata/audio/id3.h"

#include "core/base/bytes.h"
#include "metadata/audio/id3frames.h"

#include <algorithm>

namespace {
constexpr quint64 id3HeaderSize = 10; // for the tag, and for each frame since version 2.3

struct Id3Tag {
    enum Flag : quint8 { Unsynchronised = 0x80, Extended = 0x40 }; // in 2.2, Extended means "compressed"

    int version;
    quint8 flags;
    quint64 begin; // after the header
    quint64 end;
};

quint64 sizeInGroupsOf(int bits, QByteArrayView bytes)
{
    quint64 size = 0;
    for (const char byte : bytes)
        size = (size << bits) + quint8(byte);
    return size;
}

// To keep players from mistaking tags for audio, a zero was inserted after some 0xFF bytes. This removes it.
QByteArray resynchronised(QByteArray bytes)
{
    return bytes.replace(QByteArrayView("\xFF\0", 2), QByteArrayView("\xFF"));
}

bool mp3ValidTagChar(QByteArrayView id)
{
    return id.size() == 4
        && std::ranges::all_of(id, [](char c) { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z'); });
}

// Rates how plausible it is that a frame ends here: 2 if another frame begins, 1 if only padding follows.
int likelihoodOfFrameEnd(SongFile &file, const Id3Tag &tag, quint64 position)
{
    if (position > tag.end)
        return 0;
    const QByteArray next = file.readUpTo(position, qMin<quint64>(5, tag.end - position));
    if (mp3ValidTagChar(next.left(4)) || (next.startsWith('\0') && mp3ValidTagChar(next.mid(1))))
        return 2;
    return next.count('\0') == next.size() ? 1 : 0;
}

// Many programs write sizes in the format of the other version. So this tries both and takes the more
// plausible one.
quint64 id3FrameSize(SongFile &file, const Id3Tag &tag, quint64 dataPosition, QByteArrayView stated)
{
    const quint64 plain = sizeInGroupsOf(8, stated), grouped = sizeInGroupsOf(7, stated);
    if (plain == grouped || plain > file.left(dataPosition))
        return grouped;
    const int ofPlain = likelihoodOfFrameEnd(file, tag, dataPosition + plain);
    const int ofGrouped = likelihoodOfFrameEnd(file, tag, dataPosition + grouped);
    return ofGrouped > ofPlain || (ofGrouped == ofPlain && ofGrouped > 0 && tag.version == 4) ? grouped
                                                                                              : plain;
}

// Removes extra fields that the flags announce. Empty if the frame is compressed or encrypted.
QByteArray id3FrameContent(const Id3Tag &tag, quint8 flags, QByteArray stored)
{
    if (tag.version == 3) {
        constexpr quint8 unreadable = 0xC0, hasGroup = 0x20;
        return flags & unreadable ? QByteArray() : stored.mid(flags & hasGroup ? 1 : 0);
    }
    constexpr quint8 hasGroup = 0x40, unreadable = 0x0C, unsynchronised = 0x02, hasLength = 0x01;
    if (flags & unreadable)
        return {};
    if (flags & unsynchronised || tag.flags & Id3Tag::Unsynchronised)
        stored = resynchronised(stored);
    return stored.mid((flags & hasGroup ? 1 : 0) + (flags & hasLength ? 4 : 0));
}

void walkShortFrames(SongFile &file, const Id3Tag &tag, Id3Frames &frames)
{
    constexpr quint64 headerSize = 6;
    if (tag.flags & Id3Tag::Extended)
        return;
    for (quint64 position = tag.begin; position < tag.end;) {
        const QByteArray header = file.read(position, headerSize);
        if (header.isEmpty() || header.startsWith('\0'))
            return;
        position += headerSize;
        const QByteArray id = header.first(3), stated = header.sliced(3);
        const quint64 size = sizeInGroupsOf(sizeInGroupsOf(8, stated) > file.left(position) ? 7 : 8, stated);
        if (size > 0 && frames.wants(id))
            frames.read(id, file.read(position, size));
        position += size;
    }
}

void walkLongFrames(SongFile &file, const Id3Tag &tag, Id3Frames &frames)
{
    quint64 position = tag.begin;
    if (tag.flags & Id3Tag::Extended) {
        const QByteArray stated = file.read(position, 4);
        position += tag.version == 3 ? 4 + sizeInGroupsOf(8, stated) : sizeInGroupsOf(7, stated);
    }
    while (position < tag.end) {
        QByteArray header = file.read(position, id3HeaderSize);
        if (header.startsWith('\0')) // a stray zero, or the start of the padding
            header = file.read(++position, id3HeaderSize);
        if (header.isEmpty() || header.startsWith('\0'))
            return;
        position += id3HeaderSize;
        const QByteArray id = header.first(4);
        const quint64 size = id3FrameSize(file, tag, position, header.sliced(4, 4));
        if (size > file.left(position))
            return;
        if (size > 0 && frames.wants(id)) {
            const QByteArray content = id3FrameContent(tag, quint8(header.back()), file.read(position, size));
            if (!content.isEmpty())
                frames.read(id, content);
        }
        position += size;
    }
}

void readId3Frames(SongFile &file, const Id3Tag &tag, mp3TagsData &tags)
{
    Id3Frames frames(tag.version, tags);
    if (tag.version == 2)
        walkShortFrames(file, tag, frames);
    else if (tag.version == 3 || tag.version == 4)
        walkLongFrames(file, tag, frames);
    frames.finish();
}

QString id3V1Text(QByteArrayView field)
{
    QString text = zeroEndedText(field);
    while (text.endsWith(u' '))
        text.chop(1);
    return text;
}
}

quint64 mp3ReadV2Tags(SongFile &file, quint64 position, mp3TagsData &tags)
{
    const QByteArray header = file.read(position, id3HeaderSize);
    if (!header.startsWith("ID3"))
        return position;
    const quint64 begin = position + id3HeaderSize, size = sizeInGroupsOf(7, header.sliced(6));
    const Id3Tag tag{header[3], quint8(header[5]), begin, begin + size};
    // In old versions, sizes refer to the restored bytes.
    if (tag.flags & Id3Tag::Unsynchronised && tag.version < 4) {
        SongFile restored(resynchronised(file.readUpTo(begin, size)));
        readId3Frames(restored, {tag.version, tag.flags, 0, restored.size()}, tags);
    } else {
        readId3Frames(file, tag, tags);
    }
    return tag.end;
}

//    0  "TAG"    3  title    33  artist    63  album    93  year    97  comment    127  genre
// If the comment has at most 28 characters, a zero and the track number follow it.
mp3TagsData mp3ReadV1Tags(SongFile &file)
{
    mp3TagsData tags;
    constexpr quint64 tagSize = 128, textSize = 30;
    const QByteArray bytes = file.size() < tagSize ? QByteArray() : file.read(file.size() - tagSize, tagSize);
    ByteReader reader(bytes);
    if (reader.take(3) != "TAG")
        return {};
    tags.title = id3V1Text(reader.take(textSize));
    tags.artist = id3V1Text(reader.take(textSize));
    tags.album = id3V1Text(reader.take(textSize));
    tags.year = tagYear(id3V1Text(reader.take(4)));
    const QByteArrayView comment = reader.take(textSize);
    tags.comment = id3V1Text(comment);
    if (comment[textSize - 2] == 0 && comment.back() != 0)
        tags.track = quint8(comment.back());
    tags.genre = mp3LoadGenreString(reader.u8() + 1);
    return tags;
}
