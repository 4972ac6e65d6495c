#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// A tile of a map service as stored in the user's cache folder.
struct StoredTile {
    qint64 expires = 0; // seconds since 1970; expired tiles are still shown if the service doesn't respond
    QByteArray entityTag, lastModified; // sent to the service to ask whether the tile has changed
    QByteArray picture;

    static std::optional<StoredTile> read(const QString &address);
    void write(const QString &address) const; // occasionally also removes the oldest tiles
};
