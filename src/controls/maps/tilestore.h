#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// A tile of a service as it lies in the user's cache folder.
struct StoredTile {
    qint64 expires = 0; // seconds since 1970; it still shows when the service does not answer
    QByteArray entityTag, lastModified; // by which the service tells whether it has changed
    QByteArray picture;

    static std::optional<StoredTile> read(const QString &address);
    void write(const QString &address) const; // now and then also removes the oldest tiles
};
