#pragma once

#include <QImage>
#include <QList>
#include <QString>

struct DiscTrack {
    bool isData = false;
    quint32 startBlock = 0; // with the lead-in: a disc begins at 150
    quint32 seconds = 0;
    QString name;
    QString performer;
    QString isrc;
};

// An audio CD as it is known before it becomes a catalogue, from a drive or from a service. What is not known
// is empty or 0.
struct caAudioCD {
    static constexpr quint32 blocksPerSecond = 75, leadInBlocks = 150;
    static constexpr qsizetype mostTracks = 99;

    QList<DiscTrack> tracks;
    qsizetype firstSessionTracks = 0; // a data session may follow them
    quint32 leadOutBlock = 0; // of the first session

    QString diskName;
    QString diskPerformer;
    QString disambiguation;
    quint32 diskYear = 0;
    quint32 mediaIndex = 0; // within a release of several discs
    QImage coverArt;

    QString diskMCN;
    QString asin; // the article number of a shop
    QString barcode;
    QString musicBrainzID; // of the disc; many releases can share it
    QString releaseID;

    bool hasCDText = false;
    bool hasMusicBrainzTitles = false;
    bool hasCoverArtFromMusicBrainz = false;

    quint32 seconds() const; // of all audio tracks
    quint32 cddbID() const; // 0 while the starts of the tracks are not known
    QString generateMusicBrainzID() const; // null in the same case
};
