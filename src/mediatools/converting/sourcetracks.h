#pragma once

#include <QHash>
#include <QList>
#include <QString>

// A track of a video or song to be converted.
struct SourceTrack {
    enum Kind { Video, Audio, Subtitles, Cover, Attachment, Data };

    Kind kind = Data;
    int number = 0; // ffmpeg's index of the track
    QString codec; // ffmpeg's name for it; null if unknown to ffmpeg
    QString tag; // the codec's tag in QuickTime and MP4 files
    QHash<QString, QString> texts; // metadata such as "language" and "title"
    int bits = 0; // per recorded sample; 0 if unknown or not fixed
    int width = 0, height = 0;
    QString pixelFormat, transfer, primaries, matrix; // null if unknown
    bool isDolbyVision = false;
    bool isTurned = false; // players turn the picture upright

    bool isHdr() const;
    QString name() const; // tells people which of several similar tracks it is
};

// Returns the tracks sorted by kind, with the largest video track first. Empty if ffprobe is missing or can't
// read the file.
QList<SourceTrack> tracksOf(const QString &path);
// Returns the cover as an image file.
QByteArray pictureOf(const QString &path, const SourceTrack &cover);
// How long a video or song lasts. 0 if unknown.
double secondsOf(const QString &path);
// Whether the end is missing, as after an interrupted copy: an AVI or WAV file is shorter than it says, or
// the end of another one was never written, so it's zeros. ffmpeg doesn't notice this.
bool lacksItsEnd(const QString &path);
