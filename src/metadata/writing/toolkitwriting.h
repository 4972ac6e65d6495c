#pragma once

#include "core/base/results.h"

#include "metadata/xmp/xmpmeta.h"

#include <QByteArrayView>
#include <QString>

// The toolkit writes into sounds and films that exiftool only reads. It opens them in Glintwick alone, which
// a damaged file may crash, and works on a copy.
Result putXmpIntoCopy(const QString &copy, QByteArrayView packet);

// With the other values of such a file: they are part of its XMP for the toolkit, which removes what is
// missing.
Result readXmpOfToolkit(const QString &path, XmpMeta &meta);

// Glintwick's part: the packet lies beside the copy. False when the copy could not take it.
bool takeXmpBeside(const QString &copy);
