#pragma once

#include "cataloging/discs/musicbrainz.h"

class Progress;

// Asking the services about a disc. Every function waits for their answers, until people cancel, so none
// belongs on the main thread.

enum class LookupResult { Found, Unknown, NoConnection, Cancelled };

// By its `musicBrainzID`.
LookupResult readMusicBrainzData(caAudioCD &disc, const Progress &progress);

// The shop's picture, else that of the Cover Art Archive.
void loadCoverArt(caAudioCD &disc, Progress &progress);

// The discs that come in a case with this EAN or UPC. The progress tells people what is being done, and as
// its item name what was found.
struct ReleaseOfBarcode {
    LookupResult result = LookupResult::Unknown;
    QString error; // why there was no connection
    QList<caAudioCD> discs; // none unless it was found
};
ReleaseOfBarcode releaseForBarcode(const QString &barcode, bool wantsCoverArt, Progress &progress);
