#pragma once

#include <QByteArray>

// Some programs drop texts that they don't know when they save a photo. If the file had a caption and
// keywords, and has neither now, the catalog has the last copy. Then this gives them back to the file's new
// IPTC record, with the rating, and returns true. If only some are missing, people have removed them.
bool keepLastTexts(QByteArrayView before, QByteArray &now);
// An item detail for such a file. The next edit also restores these texts there: if the file got only the
// edited ones, the next update would remove the others from the catalog.
constexpr quint16 fileHasLostTexts = 0x7006; // far away from all other tags
