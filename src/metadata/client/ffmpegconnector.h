#pragma once

#include <QImage>
#include <QString>

// The ffmpeg program: the one that people have put into the application data folder, else the installed one.
// Films are read by the libraries; this is for converting, and for codecs that only a newer ffmpeg knows.
class ffmpegConnector {
public:
    static const ffmpegConnector &sharedManager(); // looks for it once
    explicit ffmpegConnector(const QString &dataFolder);

    QString ffmpegPath() const { return m_path; } // null without one
    QString ffprobePath() const; // the ffprobe that lies beside it, else the installed one
    bool hasFoundFFMPEG() const { return !m_path.isEmpty(); }
    bool isPeoplesOwn() const { return m_isPeoplesOwn; }

    // The first frame of a film of one of these formats ("avi,flv"); null when there is none.
    QImage getOnlyThumbnailFor(const QString &path, const QString &formats) const;

private:
    QString m_path;
    bool m_isPeoplesOwn;
};
