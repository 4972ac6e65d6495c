#pragma once

#include "core/base/results.h"
#include "metadata/xmp/xmpmeta.h"

#include <QByteArray>
#include <QString>

// The XMP of WAV sounds and AVI films, which exiftool only reads. It stands in a chunk of its own, and
// nothing but that is touched: XMP toolkits write the titles and names that stand beside it again, and lose
// those that are not in UTF-8.

// What the file's reader takes for XMP. An error also when nobody can tell where the chunks begin and end.
Result readXmpInRiff(const QString &path, XmpMeta &meta);

// Works in place: give it a copy.
Result putPacketIntoRiff(const QString &copy, const QByteArray &packet);
// The same with any other chunk, which is added behind all others.
Result addChunkToRiff(const QString &copy, const QByteArray &type, const QByteArray &content);
