#pragma once

#include "cataloging/discs/audiocd.h"

// What the replies of MusicBrainz say, which are XML texts. Damaged ones say what stands before the damage.

// To a question about a disc by its ID, or about a release. Fills what is still empty, also in the tracks.
// False when the reply knows nothing of it.
bool processMusicBrainzResult(const QString &reply, caAudioCD &disc);

// The first release for a barcode; no title and performer: there is none.
struct FoundRelease {
    QString title;
    QString performer;
    quint32 year = 0;
    QString id; // null unless it is a real one
};
FoundRelease releaseInReply(const QString &reply);

// The discs of a release, which share what is known of it. Empty when the reply names no tracks.
QList<caAudioCD> discsOfRelease(const QString &reply, const caAudioCD &release);
