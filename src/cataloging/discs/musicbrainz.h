#pragma once

#include "cataloging/discs/audiocd.h"

// These read the XML replies of MusicBrainz. From a damaged reply, they return everything before the damage.

// Reads the reply to a question about a disc ID or a release. Fills in values of the disc and its tracks that
// are still empty. Returns false if MusicBrainz doesn't know the disc.
bool processMusicBrainzResult(const QString &reply, caAudioCD &disc);

// The first release with a barcode. Without a title and performer, there is none.
struct FoundRelease {
    QString title;
    QString performer;
    quint32 year = 0;
    QString id; // null if it isn't a valid ID
};
FoundRelease releaseInReply(const QString &reply);

// The discs of a release, each with the known values of the release. Empty if the reply lists no tracks.
QList<caAudioCD> discsOfRelease(const QString &reply, const caAudioCD &release);
