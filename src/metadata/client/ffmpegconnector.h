#pragma once

#include <QImage>
#include <QString>

// Finds and runs the ffmpeg program: the one that people have put into the application data folder, or else
// the installed one. The program reads videos with FFmpeg's libraries; it needs ffmpeg itself only to convert
// videos, and for codecs that only a newer ffmpeg supports.
class ffmpegConnector {
public:
    static const ffmpegConnector &sharedManager(); // looks for ffmpeg only once
    explicit ffmpegConnector(const QString &dataFolder);

    QString ffmpegPath() const { return m_path; } // null if ffmpeg wasn't found
    QString ffprobePath() const; // the ffprobe in the same folder as ffmpeg, or else the installed one
    bool hasFoundFFMPEG() const { return !m_path.isEmpty(); }
    bool isPeoplesOwn() const { return m_isPeoplesOwn; }

    // The first frame of a video if its format is one of `formats` ("avi,flv"). Null if there is none.
    QImage getOnlyThumbnailFor(const QString &path, const QString &formats) const;

private:
    QString m_path;
    bool m_isPeoplesOwn;
};
