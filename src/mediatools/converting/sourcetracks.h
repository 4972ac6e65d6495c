#pragma once

#include <QHash>
#include <QList>
#include <QString>

// A track of a film or song that is to be converted.
struct SourceTrack {
    enum Kind { Video, Audio, Subtitles, Cover, Attachment, Data };

    Kind kind = Data;
    int number = 0; // by which ffmpeg knows it
    QString codec; // ffmpeg's name; null when it knows none
    QString tag; // of the codec in a QuickTime or MP4 file
    QHash<QString, QString> texts; // its tags, such as "language" and "title"
    int bits = 0; // of a sample as it was recorded; 0: unknown, or it never had a fixed number
    int width = 0, height = 0;
    QString pixelFormat, transfer, primaries, matrix; // null: unknown
    bool isDolbyVision = false;

    bool isHdr() const;
    QString name() const; // as people know it among those of its kind
};

// By their kind, and the largest picture first. None when ffprobe is missing or can't read the file.
QList<SourceTrack> tracksOf(const QString &path);
// The file that a cover is.
QByteArray pictureOf(const QString &path, const SourceTrack &cover);
