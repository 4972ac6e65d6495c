/*
 * Helpers for the document readers: they gather a file's XMP, load a property list, shorten text,
 * pack a page size and limit a tool's time. They share no state, and the preferences are read anew
 * on each call.
 */
#include "helper/documents/documentrecords.h"

#include "core/files/fileengine.h"
#include "core/formats/imagedata.h"
#include "core/formats/propertylist.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/images/photoreader.h"

#include <cmath>

DocumentXmp readDocumentXmp(const QString &path, ItemDetails *details)
{
    constexpr int largestThumbnail = 4096;
    DocumentXmp xmp;
    XmpTargets targets;
    targets.iptc = &xmp.iptc;
    targets.details = details;
    targets.thumbnail = &xmp.thumbnail;
    targets.pages = &xmp.pages;
    targets.sidecars = &xmp.sidecars;
    catalogAddXMPDataFromPath(path, targets, EmbeddedXmp::Read);
    if (Prefs::ignoreXMPThumbnails.get())
        xmp.thumbnail.clear();
    else
        xmp.thumbnail = pmrThumbMakeJPGData(imageFromData(xmp.thumbnail, largestThumbnail));
    return xmp;
}

QVariantMap dictionaryInFile(const QString &path)
{
    constexpr quint64 largestList = 64 << 20; // clippings can contain pictures
    QByteArray content;
    return feLoadFile(path, &content, largestList) == 0 ? readPropertyList(content).toMap() : QVariantMap();
}

QString beginningOf(const QString &text, qsizetype characters)
{
    const QString beginning = text.left(characters);
    // Cutting "a" and an emoji to 2 UTF-16 units leaves "a" and half of the emoji. That half is
    // dropped, so the result is one unit shorter than asked for.
    const bool endsHalfway = !beginning.isEmpty() && beginning.back().isHighSurrogate();
    return endsHalfway ? beginning.chopped(1) : beginning;
}

quint32 packedSize(QSizeF size)
{
    constexpr double largestSide = 65535;
    // Limiting the side first keeps a large height out of the width's bits. A size of 612.4 x 792
    // becomes 612 << 16 | 792.
    const auto half = [&](double side) { return quint32(std::lround(qBound(0.0, side, largestSide))); };
    return half(size.width()) << 16 | half(size.height());
}

int longestToolTime()
{
    const qint32 seconds = Prefs::helperTimeOut.get();
    // This is three quarters of the preference, in milliseconds: 40 seconds give 30,000. The cap
    // of 5000 seconds keeps the product within an int.
    return (seconds > 0 ? qMin(seconds, 5000) : Prefs::helperTimeOut.byDefault()) * 750;
}
