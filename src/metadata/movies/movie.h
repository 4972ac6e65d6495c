#pragma once

#include "metadata/containers/trackdecoder.h"

#include <QTransform>

// An open video and the frames of its first video track: upright and with the proportions in which they are
// shown.
class Movie {
public:
    // The formats that videos may have, whatever their suffix, by their names in libavformat.
    static const char *const formats;

    enum Look { AtHead, IntoCodecs };
    // Null if there is no video track.
    static std::unique_ptr<Movie> open(const QString &path, Look look = AtHead);

    const QString &path() const { return m_path; }
    const MediaContainer &container() const { return *m_container; }
    const AVStream &video() const { return m_video; }
    double frameRate() const; // 0: unknown

    QSize size() const; // as shown on the screen
    // The size before rotation, if the caller knows it better.
    void setNaturalSize(QSize size) { m_naturalSize = size; }

    // The longer side is at most `longestSide`, and frames are never enlarged. Null if there is no frame.
    // stillAt() may return the key frame before that time, which is much faster to find, but never the first
    // frame of the video, because that is often black.
    QImage frameAt(double seconds, int longestSide);
    QImage stillAt(double seconds, int longestSide);

private:
    Movie(const QString &path, std::unique_ptr<MediaContainer> container, AVStream &video);
    TrackDecoder &decoder();
    QImage decodeUpTo(double seconds, int longestSide);
    QImage shown(const AvFrame &frame, int longestSide) const;

    const QString m_path;
    const std::unique_ptr<MediaContainer> m_container;
    AVStream &m_video;
    const QTransform m_turn;
    QSize m_naturalSize;
    std::optional<TrackDecoder> m_decoder;
};
