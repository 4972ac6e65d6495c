#pragma once

#include "catalog/records/id3record.h"

// The tags of a song in any format while it is being read: those of the packed ID3 record, and others that
// are stored elsewhere.
struct mp3TagsData : mp3CompressedTags {
    QString isrc;
    QString encodedBy; // used if the encoder is unknown
    QString albumArtist;
    quint16 tempo = 0; // beats per minute
    quint16 discNumber = 0;
    quint16 discCount = 0;
    QByteArray cover; // a picture file

    bool hasTexts() const;
    void complete(const mp3TagsData &other); // fills in missing tags from `other`
    void setChannels(quint32 count) { channelMode = count == 1 ? Mono : Stereo; }
};

QByteArray mp3Compress(const mp3TagsData &tags); // empty if there is nothing worth storing

// Appends a text to a tag that may already have one.
void addTagText(QString &tag, const QString &text, QChar separator = u' ');
bool isPlayersOwnText(const QString &text); // such as loudness or gaps, which players store as comments
QString zeroEndedText(QByteArrayView bytes); // UTF-8, else Windows-1252

quint16 tagNumber(QStringView text); // the number at the beginning of the text, or 0
quint16 tagYear(const QString &text); // of "2024", "2024-03-15" or "20240315"
void mp3DecodeTrackInfo(QStringView text, quint16 *number, quint16 *count); // "5" or "5/12"
QString mp3LoadGenreString(qint64 code); // 1 is the first genre of ID3's list; null if the code has no name
// Splits and names the genres of an ID3 tag. "(17)" and "17" are entries of ID3's list, and "(52)(53)" is two
// of them. Words after a number are more exact and replace it: "(4)Eurodisco".
QStringList genreNames(const QString &stated);
