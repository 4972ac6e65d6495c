/*
 * Serves many small reads from an open file out of one window of its bytes in memory.
 * rcOpenCache() comes first: it notes the size of the file, allocates the window and fills it from
 * the beginning. The number and text readers all go through rcReadFromCache(), which moves the
 * window when a range isn't inside it. The struct carries the state from call to call, and each
 * move overwrites the bytes that were there.
 */
#include "core/files/readcache.h"

#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/text/macroman.h"
#include "core/text/strings.h"

#include <QtEndian>
#include <cstring>

int rcOpenCache(rcReadCache &cache, int file, quint32 windowSize)
{
    cache = {};
    cache.rcOpenFile = file;
    cache.rcFileSize = feGetEOF(file);
    // A small file gets a buffer of its own size: 300 bytes with a window of 4096 allocate only
    // 300.
    cache.rcCacheSize = quint32(qMin(quint64(windowSize), cache.rcFileSize));
    cache.rcCache = QByteArray(cache.rcCacheSize, Qt::Uninitialized);
    return rcReadIntoCache(cache, 0);
}

int rcReadIntoCache(rcReadCache &cache, quint64 offset)
{
    if (cache.rcCache.isNull())
        return Result::OutOfMemory;
    if (offset > cache.rcFileSize)
        return Result::EndOfFile;
    const quint64 wanted = qMin(quint64(cache.rcCacheSize), cache.rcFileSize - offset);
    quint64 read = 0;
    const int result = feReadFromFile(cache.rcOpenFile, offset, wanted, cache.rcCache.data(), &read);
    // Set even after an error, because the old bytes may be gone. The window then covers no more
    // than what was reported as read.
    cache.rcCacheFileOffset = offset;
    cache.rcCacheUsed = quint32(read);
    return result;
}

static bool isInWindow(const rcReadCache &cache, quint64 offset, quint64 length)
{
    // Subtracts instead of adding offset and length, which could overflow. With 50 bytes at offset
    // 100, 10 bytes at 140 fit (40 <= 40), but 11 don't (40 <= 39).
    return offset >= cache.rcCacheFileOffset && length <= cache.rcCacheUsed
        && offset - cache.rcCacheFileOffset <= cache.rcCacheUsed - length;
}

int rcReadFromCache(rcReadCache &cache, quint64 offset, quint64 length, void *destination)
{
    if (cache.rcCache.isNull())
        return Result::OutOfMemory;
    if (length > cache.rcFileSize || offset > cache.rcFileSize - length)
        return Result::EndOfFile;
    // Longer than the buffer, so it goes straight to the destination and leaves the window where
    // it is.
    if (length > cache.rcCacheSize) {
        quint64 read = 0;
        const int result = feReadFromFile(cache.rcOpenFile, offset, length, destination, &read);
        return result == 0 && read < length ? int(Result::EndOfFile) : result;
    }
    if (!isInWindow(cache, offset, length)) {
        if (const int result = rcReadIntoCache(cache, offset); result != 0)
            return result;
        // A read can succeed and still come back short. Without this second look, memcpy() would
        // copy bytes that aren't from this range.
        if (!isInWindow(cache, offset, length))
            return Result::EndOfFile;
    }
    std::memcpy(destination, cache.rcCache.constData() + (offset - cache.rcCacheFileOffset), length);
    return 0;
}

// The bytes 01 02 give 0x0102 with rcBigEndian and 0x0201 with rcHostOrder, whatever the
// processor. After a failed read, `value` is left alone.
template <typename T>
static int readNumber(rcReadCache &cache, quint64 offset, int order, T *value)
{
    T stored = 0;
    const int result = rcReadFromCache(cache, offset, sizeof stored, &stored);
    if (result == 0 && order == rcBigEndian)
        *value = qFromBigEndian(stored);
    else if (result == 0 && order == rcHostOrder)
        *value = qFromLittleEndian(stored);
    return result;
}

int rcReadUInt16FromCache(rcReadCache &cache, quint64 offset, int order, quint16 *value)
{
    return readNumber(cache, offset, order, value);
}

int rcReadUInt32FromCache(rcReadCache &cache, quint64 offset, int order, quint32 *value)
{
    return readNumber(cache, offset, order, value);
}

// Like Latin-1, but with printable characters instead of some control codes.
static QString fromWindows1252(QByteArrayView bytes)
{
    // Indexed by the code minus 0x80, so 0x85 finds the ellipsis at index 5. The escaped control
    // codes hold the places of bytes without a character; leaving one out would shift the rest.
    static constexpr QStringView printable = u"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F\u0090‘’“”•–—˜™š›œ\u009DžŸ";
    QString text = QString::fromLatin1(bytes);
    for (QChar &c : text) {
        if (c >= u'\u0080' && c < u'\u00A0')
            c = printable[c.unicode() - 0x80];
    }
    return text;
}

QString decodedText(QByteArrayView bytes, TextEncoding encoding)
{
    switch (encoding) {
    case TextEncoding::UTF8:
        return isValidUtf8(bytes) ? QString::fromUtf8(bytes) : QString();
    case TextEncoding::MacRoman:
        return fromMacRoman(bytes);
    case TextEncoding::Latin1:
        return QString::fromLatin1(bytes);
    case TextEncoding::Windows1252:
        return fromWindows1252(bytes);
    }
    return {};
}

QString rcReadCFStringFromCache(rcReadCache &cache, quint64 offset, quint32 size, TextEncoding encoding)
{
    static constexpr quint32 longestText = 16 << 20; // damaged files can contain any size
    if (size > longestText)
        return {};
    QByteArray bytes(size, Qt::Uninitialized);
    if (rcReadFromCache(cache, offset, size, bytes.data()) != 0)
        return {};
    // Cut before decoding, so that bytes after the terminator can't make UTF-8 text invalid.
    const qsizetype end = bytes.indexOf('\0');
    return decodedText(end < 0 ? bytes : bytes.first(end), encoding);
}

int rcCloseCacheAndFile(rcReadCache &cache)
{
    // Resetting the cache sets its file to -1, so closing it twice does nothing the second time.
    const int file = cache.rcOpenFile;
    cache = {};
    return file < 0 ? 0 : feCloseFile(file);
}
