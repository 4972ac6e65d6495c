#pragma once

#include "metadata/containers/mediacontainer.h"

// Decodes the frames of one video or audio track in playing order. A decoder moves the container's position,
// so use only one at a time.
class TrackDecoder {
public:
    TrackDecoder(MediaContainer &container, AVStream &track);

    // False if no decoder for this track is available.
    explicit operator bool() const { return bool(m_codec); }

    AvFrame next(); // null at the end; skips damaged frames

    // Times are in seconds from the start of the track. After seek(), decoding continues at a key frame,
    // which comes before that time if the format has an index.
    bool seek(double seconds);
    std::optional<double> timeOf(const AVFrame &frame) const;

    // For video. Goes to a key frame at or before the given time, even if the format has no index, and
    // returns the key frame's time; 0 for the first one. Empty if the file doesn't support seeking.
    std::optional<double> seekKeyFrame(double seconds);
    // Decodes only that key frame, without the frames after it that a decoder usually needs before it returns
    // one. Call seek() or seekKeyFrame() again afterwards.
    AvFrame keyFrame();
    // Before this time, only frames that others depend on are decoded.
    void hurryUpTo(double seconds) { m_hurriesUpTo = seconds; }

private:
    bool readPacket();
    bool holdKeyPacket();
    void sendPacket();
    AvFrame decodedFrame();
    std::optional<double> timeAt(int64_t ticks) const;
    std::optional<double> packetTime() const;

    AVFormatContext &m_format;
    const AVStream &m_track;
    const AvCodec m_codec;
    const AvPacket m_packet;
    bool m_holdsPacket = false; // m_packet has been read ahead and is still to be decoded
    double m_start = 0; // start time of the track on the file's clock
    double m_firstPacket = 0;
    double m_hurriesUpTo = 0;
};
