#pragma once

#include <QImage>
#include <QList>
#include <QString>

struct DiscTrack {
    bool isData = false;
    quint32 startBlock = 0; // includes the lead-in: a disc begins at 150
    quint32 seconds = 0;
    QString name;
    QString performer;
    QString isrc;
};

// An audio CD before it becomes a catalog, from a drive or an online service. Unknown values are empty or 0.
struct caAudioCD {
    static constexpr quint32 blocksPerSecond = 75, leadInBlocks = 150;
    static constexpr qsizetype mostTracks = 99;

    QList<DiscTrack> tracks;
    qsizetype firstSessionTracks = 0; // a data session can follow them
    quint32 leadOutBlock = 0; // where the first session ends

    QString diskName;
    QString diskPerformer;
    QString disambiguation;
    quint32 diskYear = 0;
    quint32 mediaIndex = 0; // its number in a release with several discs
    QImage coverArt;

    QString diskMCN;
    QString asin; // the article number in a shop
    QString barcode;
    QString musicBrainzID; // identifies the disc; several releases can share it
    QString releaseID;

    bool hasCDText = false;
    bool hasMusicBrainzTitles = false;
    bool hasCoverArtFromMusicBrainz = false;

    quint32 seconds() const; // the length of all audio tracks
    quint32 cddbID() const; // 0 if the track positions are unknown
    QString generateMusicBrainzID() const; // null in the same case
};
