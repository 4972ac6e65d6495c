/*
 * Converts a folder's label and comment to and from the bytes of its information file, and finds
 * and loads that file. Comments are handled as packed bytes, either MacRoman or UTF-8 behind a
 * three-byte mark. encode() derives the short form for the fixed part from them and appends the
 * packed bytes only if the short form differs; decode() prefers the appended bytes.
 */
#include "catalog/library/folderinformation.h"

#include "catalog/library/library.texts.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"
#include "core/text/macroman.h"

static constexpr char utf8Mark[] = "\xef\xbb\xbf";

QByteArray packedFolderComment(const QString &comment)
{
    return toMacRoman(comment).value_or(utf8Mark + comment.toUtf8());
}

QString unpackedFolderComment(const QByteArray &packed)
{
    if (packed.isNull())
        return {};
    return packed.startsWith(utf8Mark) ? QString::fromUtf8(packed.sliced(3)) : fromMacRoman(packed);
}

QByteArray shortFolderComment(const QByteArray &packed)
{
    QByteArray text;
    // Cutting to 255 characters first keeps the length within the single byte that encode() has
    // for it.
    for (const QChar character : unpackedFolderComment(packed).left(FolderInformation::longestComment))
        text += toMacRomanCharacter(character, '?');
    return text;
}

QByteArray FolderInformation::encode() const
{
    const QByteArray text = shortFolderComment(comment);
    ByteWriter writer(ByteReader::BigEndian);
    writer.u16(quint16(label)).u8(0).u8(quint8(text.size())).field(text, longestComment);
    writer.u8(extraByte).u32(folderID).zeros(280);
    // A comment of 300 MacRoman characters puts 255 into the field and all 300 behind the fixed
    // part, 844 bytes in total.
    return writer.bytes(text == comment ? QByteArray() : comment).result();
}

std::optional<FolderInformation> FolderInformation::decode(QByteArrayView bytes)
{
    // The reads below rely on the full fixed part, so a shorter file is rejected.
    if (bytes.size() < size)
        return {};
    FolderInformation information;
    ByteReader reader(bytes, ByteReader::BigEndian);
    information.label = reader.i16();
    reader.skip(1);
    const quint8 length = reader.u8();
    // Takes the whole field whatever the length says, because the next byte to read follows the
    // padding.
    information.comment = reader.take(longestComment).first(length).toByteArray();
    information.extraByte = reader.u8();
    information.folderID = reader.u32();
    if (bytes.size() > size)
        information.comment = bytes.sliced(size).toByteArray();
    return information;
}

QString FolderInformation::fileName()
{
    static const QString name = Text::FolderInfoFileName();
    return name;
}

bool FolderInformation::isFileName(const QString &name)
{
    return name.compare(fileName(), Qt::CaseInsensitive) == 0;
}

std::optional<FolderInformation> FolderInformation::read(const QString &folder, const QString &name)
{
    QByteArray bytes;
    return feLoadFile(folder + '/' + name, &bytes, 1 << 20) == 0 ? decode(bytes) : std::nullopt;
}
