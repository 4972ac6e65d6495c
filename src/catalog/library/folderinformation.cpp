#include "catalog/library/folderinformation.h"

#include "catalog/library/library.texts.h"
#include "core/base/bytes.h"
#include "core/files/fileengine.h"

QByteArray FolderInformation::encode() const
{
    const QByteArray text = comment.first(qMin<qsizetype>(comment.size(), longestComment));
    ByteWriter writer(ByteReader::BigEndian);
    writer.u16(quint16(label)).u8(0).u8(quint8(text.size())).field(text, longestComment);
    return writer.u8(extraByte).u32(folderID).zeros(280).result();
}

std::optional<FolderInformation> FolderInformation::decode(QByteArrayView bytes)
{
    if (bytes.size() < size)
        return {};
    FolderInformation information;
    ByteReader reader(bytes, ByteReader::BigEndian);
    information.label = reader.i16();
    reader.skip(1);
    const quint8 length = reader.u8();
    information.comment = reader.take(longestComment).first(length).toByteArray();
    information.extraByte = reader.u8();
    information.folderID = reader.u32();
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
