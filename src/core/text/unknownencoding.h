#pragma once

#include <QLocale>

// Decodes text that doesn't say how it is encoded: as UTF-8 if it's valid, otherwise in the encoding that
// makes real words of it. A few words can make sense in two encodings. Then the text is in that of the
// `likely` language, or else in Windows-1252. If the text `isCut`, an incomplete character at its end is left
// out.
QString textOfUnknownEncoding(QByteArrayView bytes, const QLocale &likely = QLocale::c(), bool isCut = false);
// The same for a file name from DOS or Windows, which isn't UTF-8. It's in one of the encodings of DOS.
QString nameFromDos(QByteArrayView bytes, const QLocale &likely);
