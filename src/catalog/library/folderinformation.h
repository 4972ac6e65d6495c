#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// The file in which a catalog folder stores its label and comment for everybody who uses the database folder.
// Older programs read only the first 544 bytes:
//    0  u16  label, big-endian
//    2  u8   0
//    3  u8   length n of the comment
//    4  255  comment in MacRoman, padded with zeros; other characters become question marks
//  259  u8   a byte that we don't change
//  260  u32  ID of the folder at the time of writing, big-endian; we don't read it
//  264  280  zeros
//  544       the whole comment if it doesn't fit above, in the format of packedFolderComment()
struct FolderInformation {
    static constexpr int size = 544;
    static constexpr int longestComment = 255;

    qint16 label = 0;
    quint8 extraByte = 0;
    QByteArray comment; // in the format of packedFolderComment()
    quint32 folderID = 0;

    QByteArray encode() const;
    static std::optional<FolderInformation> decode(QByteArrayView bytes);

    static QString fileName();
    static bool isFileName(const QString &name); // ignores case, because others may write it differently
    static std::optional<FolderInformation> read(const QString &folder, const QString &name = fileName());
};

// Encodes a comment as MacRoman. If it has other characters, as UTF-8 after a byte order mark.
QByteArray packedFolderComment(const QString &comment);
QString unpackedFolderComment(const QByteArray &packed); // null if there is none
QByteArray shortFolderComment(const QByteArray &packed); // the part that older programs can read
