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

    // Times are seconds from the start of the track. Decoding goes on at a key frame, before the time where
    // the format knows of one.
    bool seek(double seconds);
    std::optional<double> timeOf(const AVFrame &frame) const;

    // For pictures. Goes to a key frame that is not after the time, also in formats without an index, and
    // answers its time: 0 for the first. Empty when the file lets nobody go anywhere.
    std::optional<double> seekKeyFrame(double seconds);
    // That frame alone, without those that a decoder wants to see before it lets one go. Seek again after it.
    AvFrame keyFrame();
    // Frames before this time are decoded only when others are built on them.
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
    bool m_holdsPacket = false; // it has been looked at, and is the next to be read
    double m_start = 0; // of the track, by the file's clock
    double m_firstPacket = 0;
    double m_hurriesUpTo = 0;
};
