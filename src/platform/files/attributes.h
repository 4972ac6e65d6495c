#pragma once

#include <QByteArray>
#include <optional>

// Extended attributes of files, and what a Mac has stored in or beside a file. These don't follow links.
namespace platform {
std::optional<QByteArray> readAttribute(const QByteArray &path, const QByteArray &name);
[[nodiscard]] int writeAttribute(const QByteArray &path, const QByteArray &name, const QByteArray &value);
[[nodiscard]] int removeAttribute(const QByteArray &path, const QByteArray &name);

// The creation date of a file can't be changed, and a file that replaces another one gets a new date. So if a
// creation date should be kept, or if people set one, it's stored in this attribute: in microseconds since
// 1970, 64 bits, little-endian.
inline constexpr char creationDateAttribute[] = "user.crtime_usec";
std::optional<qint64> storedCreationDate(const QByteArray &path, bool followLinks = false); // in nanoseconds
[[nodiscard]] int storeCreationDate(const QByteArray &path, qint64 nanoseconds);
[[nodiscard]] int setModificationDate(const QByteArray &path, qint64 nanoseconds); // doesn't follow links

// Copies mode, owner, group and extended attributes to a new file that will replace the old one.
[[nodiscard]] int copyRights(const QByteArray &from, int to);
// For a new file that belongs to another one, such as a sidecar: the same people can read it, and its owner
// can write to it.
[[nodiscard]] int copyReaders(const QByteArray &from, int to);

// Reads an attribute that a Mac has written, such as "com.apple.FinderInfo". It may be an extended attribute,
// whose name depends on the program or volume, or it may be in the companion file "._NAME".
std::optional<QByteArray> macAttribute(const QByteArray &path, const QByteArray &name);

struct TypeAndCreator {
    quint32 type = 0;
    quint32 creator = 0;
    quint16 flags = 0;
};
std::optional<TypeAndCreator> fileTypeAndCreator(const QByteArray &path);
std::optional<QByteArray> resourceFork(const QByteArray &path);
quint64 resourceForkSize(const QByteArray &path); // fast, because it doesn't read the fork
}
