#pragma once

#include <QByteArray>
#include <QString>

enum { rcBigEndian = 7, rcHostOrder = 13 };

// A buffer for an open file, for code that reads many small values at scattered places.
struct rcReadCache {
    int rcOpenFile = -1;
    quint32 rcCacheSize = 0;
    QByteArray rcCache;
    quint64 rcCacheFileOffset = 0;
    quint32 rcCacheUsed = 0;
    quint64 rcFileSize = 0;
};

int rcOpenCache(rcReadCache &cache, int file, quint32 windowSize);
int rcReadIntoCache(rcReadCache &cache, quint64 offset);
int rcReadFromCache(rcReadCache &cache, quint64 offset, quint64 length, void *destination);
int rcReadUInt16FromCache(rcReadCache &cache, quint64 offset, int order, quint16 *value);
int rcReadUInt32FromCache(rcReadCache &cache, quint64 offset, int order, quint32 *value);
enum class TextEncoding { UTF8, MacRoman, Latin1, Windows1252 };
QString decodedText(QByteArrayView bytes, TextEncoding encoding); // null for invalid bytes
QString rcReadCFStringFromCache(rcReadCache &cache, quint64 offset, quint32 size, TextEncoding encoding);
int rcCloseCacheAndFile(rcReadCache &cache);
