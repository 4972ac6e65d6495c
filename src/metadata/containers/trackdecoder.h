#pragma once

#include "metadata/containers/mediacontainer.h"

// The frames of one track, pictures or sound, in the order in which they are played. It moves the position
// of its container, so one decoder works at a time.
class TrackDecoder {
public:
    TrackDecoder(MediaContainer &container, AVStream &track);

    explicit operator bool() const { return bool(m_codec); } // false: nothing here decodes this track
    AVCodecContext &codec() const { return *m_codec; }

    AvFrame next(); // null at the end; what is damaged is passed over
    // Only the next key frame, without those that a decoder wants to see before it lets one go.
    AvFrame nextKeyFrame();

    // Times are seconds from the start of the track. Decoding goes on at a key frame, before the time where
    // the format knows of one.
    bool seek(double seconds);
    std::optional<double> timeOf(const AVFrame &frame) const;

private:
    bool readPacket();
    AvFrame decodedFrame();
    double startTime() const;

    AVFormatContext &m_format;
    const AVStream &m_track;
    const AvCodec m_codec;
    const AvPacket m_packet;
};
