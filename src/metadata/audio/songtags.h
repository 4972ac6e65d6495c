#pragma once

#include "catalog/records/id3record.h"

// The tags of a song of any format while it is read: those that are packed, and those that are kept
// elsewhere.
struct mp3TagsData : mp3CompressedTags {
    QString isrc;
    QString encodedBy; // stands in for the encoder
    QString albumArtist;
    quint16 tempo = 0; // beats per minute
    quint16 discNumber = 0;
    quint16 discCount = 0;
    QByteArray cover; // a picture file

    bool hasTexts() const;
    void complete(const mp3TagsData &other); // takes from the other what this one lacks
    void setChannels(quint32 count) { channelMode = count == 1 ? Mono : Stereo; }
};

QByteArray mp3Compress(const mp3TagsData &tags); // empty without texts and duration

// A text joins what a tag already says.
void addTagText(QString &tag, const QString &text, QChar separator = u' ');
bool isPlayersOwnText(const QString &text); // loudness, gaps and the like, which players hide among comments
QString zeroEndedText(QByteArrayView bytes); // UTF-8, else Windows-1252

quint16 tagNumber(QStringView text); // the number it begins with, or 0
void mp3DecodeTrackInfo(QStringView text, quint16 *number, quint16 *count); // "5" or "5/12"
QString mp3LoadGenreString(qint64 code); // 1 is the first of ID3's list; null for those without a name
// Genres as ID3 tags state them: "(17)" and "17" are entries of that list, "(52)(53)" are two of them, and
// words behind such a number say it better: "(4)Eurodisco".
QStringList genreNames(const QString &stated);
