#include "controls/maps/tilestore.h"

#include "core/files/fileengine.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QStandardPaths>
#include <atomic>

// A QDataStream of Qt 6.0: u32 magic, i64 expires, then entity tag, last modified and picture as byte arrays.
static constexpr quint32 storedTileMagic = 0x54696c31;
static constexpr qint64 mostTileBytes = 200 << 20;

static QString tileFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/Tavrolind/maptiles";
}

static QString tilePath(const QString &address)
{
    const QByteArray name = QCryptographicHash::hash(address.toUtf8(), QCryptographicHash::Sha1).toHex();
    return tileFolder() + '/' + QString::fromLatin1(name);
}

std::optional<StoredTile> StoredTile::read(const QString &address)
{
    constexpr quint64 largestFile = 8 << 20;
    QByteArray content;
    if (feLoadFile(tilePath(address), &content, largestFile) != 0)
        return {};
    QDataStream stream(content);
    stream.setVersion(QDataStream::Qt_6_0);
    StoredTile tile;
    quint32 magic = 0;
    stream >> magic >> tile.expires >> tile.entityTag >> tile.lastModified >> tile.picture;
    return magic == storedTileMagic && stream.status() == QDataStream::Ok ? std::optional(tile)
                                                                          : std::nullopt;
}

static void removeOldestTiles()
{
    qint64 bytes = 0;
    for (const QFileInfo &file : QDir(tileFolder()).entryInfoList(QDir::Files, QDir::Time)) {
        bytes += file.size();
        if (bytes > mostTileBytes)
            feDeleteFileAtPath(file.filePath()).ignore("another program may have removed it");
    }
}

void StoredTile::write(const QString &address) const
{
    constexpr int writesBetweenLooks = 500;
    static std::atomic<int> writes = 0;
    QByteArray content;
    QDataStream stream(&content, QDataStream::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    stream << storedTileMagic << expires << entityTag << lastModified << picture;
    QDir().mkpath(tileFolder());
    feSaveFile(tilePath(address), content).ignore("the tile will be requested again");
    if (writes++ % writesBetweenLooks == 0)
        removeOldestTiles();
}
