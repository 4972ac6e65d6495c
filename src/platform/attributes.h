#pragma once

#include <QByteArray>
#include <optional>

// Extended attributes, never through a link, and what a Mac left at or beside a file.
namespace platform {
std::optional<QByteArray> readAttribute(const QByteArray &path, const QByteArray &name);
[[nodiscard]] int writeAttribute(const QByteArray &path, const QByteArray &name, const QByteArray &value);
[[nodiscard]] int removeAttribute(const QByteArray &path, const QByteArray &name);

// No call sets the date of a file's birth, and a file that is replaced is born anew. A creation date that is
// to stay, or that people set, is kept in this attribute: microseconds since 1970 in 64 bits, little-endian.
inline constexpr char creationDateAttribute[] = "user.crtime_usec";
std::optional<qint64> storedCreationDate(const QByteArray &path, bool followLinks = false); // nanoseconds
[[nodiscard]] int storeCreationDate(const QByteArray &path, qint64 nanoseconds);
[[nodiscard]] int setModificationDate(const QByteArray &path, qint64 nanoseconds); // the file's own

// Gives a new file the mode, owner, group and extended attributes of the one it will replace.
[[nodiscard]] int copyRights(const QByteArray &from, int to);

// A Mac's own attribute, such as "com.apple.FinderInfo": from the file's attributes, as other programs or
// the mounted volume name it, else from the companion "._NAME" that a Mac writes where there are none.
std::optional<QByteArray> macAttribute(const QByteArray &path, const QByteArray &name);

struct TypeAndCreator {
    quint32 type = 0;
    quint32 creator = 0;
    quint16 flags = 0;
};
std::optional<TypeAndCreator> fileTypeAndCreator(const QByteArray &path);
std::optional<QByteArray> resourceFork(const QByteArray &path);
quint64 resourceForkSize(const QByteArray &path); // without reading it
}
