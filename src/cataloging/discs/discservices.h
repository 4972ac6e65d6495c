#pragma once

#include "cataloging/discs/musicbrainz.h"

class Progress;

// These functions ask online services about a disc. They wait for the answers, or until people cancel, so
// don't call them on the main thread.

enum class LookupResult { Found, Unknown, NoConnection, Cancelled };

// Looks up the disc by its `musicBrainzID`.
LookupResult readMusicBrainzData(caAudioCD &disc, const Progress &progress);

// Loads the cover picture from the shop, or else from the Cover Art Archive.
void loadCoverArt(caAudioCD &disc, Progress &progress);

// Finds the discs that are sold with this EAN or UPC barcode. The progress shows people the current step, and
// as its item name what was found.
struct ReleaseOfBarcode {
    LookupResult result = LookupResult::Unknown;
    QString error; // why there was no connection
    QList<caAudioCD> discs; // empty unless it was found
};
ReleaseOfBarcode releaseForBarcode(const QString &barcode, bool wantsCoverArt, Progress &progress);
