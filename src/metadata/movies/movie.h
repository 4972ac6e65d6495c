#pragma once

#include "metadata/containers/trackdecoder.h"

#include <QTransform>

// An open film and the frames of its first video track: upright, and in the shape in which they are shown.
class Movie {
public:
    static const char *const formats; // that films may have, whatever their suffix

    enum Look { AtHead, IntoCodecs };
    static std::unique_ptr<Movie> open(const QString &path, Look look = AtHead); // null without a video track

    const QString &path() const { return m_path; }
    const MediaContainer &container() const { return *m_container; }
    const AVStream &video() const { return m_video; }
    double frameRate() const; // 0: unknown

    QSize size() const; // at which it is shown
    void setNaturalSize(QSize size)
    {
        m_naturalSize = size;
    } // the same before it is turned, when known better

    // No longer than that and never enlarged; null when there is none. A still may be the key frame before
    // its time, which is found much sooner, but not the first frame of the film, which is often black.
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
