/*
 * Reads what Macs store beside a file's contents: Finder info with type and creator codes, and the
 * resource fork. Extended attributes come first, under each known prefix, and the companion file
 * is opened only if none of them has the value. resourceForkSize() keeps the same order but
 * fetches only lengths. Nothing is cached here, so each call asks the file system again.
 */
#include "platform/files/appledouble.h"
#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"
#include "platform/files/files.h"

#include <QtEndian>
#include <algorithm>
#include <sys/xattr.h>

namespace platform {

// Programs that copy files, mounted Mac volumes and some network file systems use different prefixes.
static constexpr const char *prefixes[] = {"user.", "osx.", ""};
static constexpr quint64 largestValue = 64 << 20;

// "/a/b.txt" gives "/a/._b.txt". Without a slash, lastIndexOf() returns -1, so `name` is 0 and the
// prefix goes to the front.
static QByteArray companionOf(const QByteArray &path)
{
    const qsizetype name = path.lastIndexOf('/') + 1;
    return path.first(name) + "._" + path.sliced(name);
}

// Finds an attribute in the companion file, and cuts it off at the end of the file. `value` can be null.
static std::optional<AppleDoublePart> readCompanion(
    const QByteArray &path, const QByteArray &name, QByteArray *value)
{
    constexpr qsizetype headSize = 64 << 10;
    int file;
    FileId id;
    if (openRegularFile(companionOf(path), false, &file) != 0)
        return {};
    QByteArray head(headSize, Qt::Uninitialized);
    quint64 done = 0;
    std::optional<AppleDoublePart> part;
    if (fileId(file, &id) == 0 && readAt(file, 0, head.data(), headSize, &done) == 0)
        part = findInAppleDouble(QByteArrayView(head).first(done), name);
    // The inner minimum keeps the unsigned subtraction from wrapping. In a file of 100 bytes, a
    // part at 90 with length 50 is cut to 10, and one at 120 to 0.
    if (part)
        part->length = std::min(part->length, id.size - std::min(part->offset, id.size));
    if (part && value) {
        // A part longer than `largestValue` is read only up to that limit. Then `done` differs
        // from its length, and the caller gets nothing instead of a truncated value.
        value->resize(std::min(part->length, largestValue));
        if (readAt(file, part->offset, value->data(), value->size(), &done) != 0 || done != part->length)
            part.reset();
    }
    fileLayer().close(file);
    return part;
}

std::optional<QByteArray> macAttribute(const QByteArray &path, const QByteArray &name)
{
    for (const char *prefix : prefixes) {
        if (auto value = readAttribute(path, prefix + name))
            return value;
    }
    QByteArray value;
    return readCompanion(path, name, &value) ? std::optional(value) : std::nullopt;
}

std::optional<TypeAndCreator> fileTypeAndCreator(const QByteArray &path)
{
    // Missing or short values count as 0, so callers needn't check the size. The flags at offset 8
    // are the upper half of four bytes, which is why they need a value of at least 12.
    const auto number = [](const std::optional<QByteArray> &bytes, qsizetype offset) {
        return bytes && bytes->size() >= offset + 4 ? qFromBigEndian<quint32>(bytes->data() + offset) : 0;
    };
    FileId id;
    if (fileId(path, &id) != 0)
        return {};
    const auto info = macAttribute(path, "com.apple.FinderInfo");
    if (info && id.isFolder()) // for folders, the codes are replaced by the position of the window
        return TypeAndCreator{0, 0, quint16(number(info, 8) >> 16)};
    if (info)
        return TypeAndCreator{number(info, 0), number(info, 4), quint16(number(info, 8) >> 16)};
    // The attributes of a mounted volume in the older Mac format.
    if (const auto type = readAttribute(path, "hfs.type"))
        return TypeAndCreator{number(type, 0), number(readAttribute(path, "hfs.creator"), 0), 0};
    return {};
}

std::optional<QByteArray> resourceFork(const QByteArray &path)
{
    return macAttribute(path, "com.apple.ResourceFork");
}

quint64 resourceForkSize(const QByteArray &path)
{
    const QByteArray name = "com.apple.ResourceFork";
    // With a size of 0, lgetxattr() returns the length without copying the value. An empty
    // attribute also ends the search.
    for (const char *prefix : prefixes) {
        const ssize_t size = ::lgetxattr(path.constData(), (prefix + name).constData(), nullptr, 0);
        if (size >= 0)
            return size;
    }
    const auto part = readCompanion(path, name, nullptr);
    return part ? part->length : 0;
}
}
