#pragma once

#include "core/base/results.h"
#include "metadata/xmp/xmpmeta.h"

#include <QByteArray>
#include <QString>

// The XMP of WAV and AVI files, which exiftool can read but not write. XMP has its own chunk, and nothing
// else is changed: XMP toolkits also rewrite titles and names in other chunks, and damage those that aren't
// in UTF-8.

// Reads the XMP that the file's reader would use. Also returns an error if the chunks are damaged.
Result readXmpInRiff(const QString &path, XmpMeta &meta);

// Writes directly into the file, so pass a copy.
Result putPacketIntoRiff(const QString &copy, const QByteArray &packet);
// The same with any other type of chunk, which is added at the end.
Result addChunkToRiff(const QString &copy, const QByteArray &type, const QByteArray &content);
