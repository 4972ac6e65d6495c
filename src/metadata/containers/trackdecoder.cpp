#include "metadata/containers/trackdecoder.h"

#include <cmath>
#include <utility>

namespace {
// After this many packets without a frame, give up. The file may be huge.
constexpr int mostFruitlessPackets = 2000;

AvCodec openDecoderFor(const AVStream &track)
{
    const AVCodec *codec = ffmpeg().avcodec_find_decoder(track.codecpar->codec_id);
    AvCodec context(codec ? ffmpeg().avcodec_alloc_context3(codec) : nullptr);
    if (!context || ffmpeg().avcodec_parameters_to_context(context.get(), track.codecpar) < 0)
        return nullptr;
    context->pkt_timebase = track.time_base;
    context->max_pixels = mostFramePixels;
    context->thread_count = 1; // other files are being read at the same time
    AVDictionary *options = nullptr;
    ffmpeg().av_dict_set(
        &options, "apply_trc", "iec61966_2_1", 0); // OpenEXR stores linear light, not screen values
    const int error = ffmpeg().avcodec_open2(context.get(), codec, &options);
    ffmpeg().av_dict_free(&options);
    return error == 0 ? std::move(context) : nullptr;
}
}

TrackDecoder::TrackDecoder(MediaContainer &container, AVStream &track)
    : m_format(container.format())
    , m_track(track)
    , m_codec(openDecoderFor(track))
    , m_packet(ffmpeg().av_packet_alloc())
{
    for (AVStream *other : container.tracks())
        other->discard = other == &track ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    // In some formats, only the first packet tells where a track starts.
    m_holdsPacket = m_codec && readPacket();
    const double first = packetTime().value_or(0);
    m_start = timeAt(track.start_time).value_or(first);
    m_firstPacket = first - m_start;
}

bool TrackDecoder::readPacket()
{
    if (std::exchange(m_holdsPacket, false))
        return true;
    do {
        ffmpeg().av_packet_unref(m_packet.get());
        if (ffmpeg().av_read_frame(&m_format, m_packet.get()) < 0)
            return false;
    } while (m_packet->stream_index != m_track.index);
    return true;
}

void TrackDecoder::sendPacket()
{
    const std::optional<double> time = timeAt(m_packet->pts);
    const double length = double(m_packet->duration) * av_q2d(m_track.time_base);
    const bool isUnwanted = m_hurriesUpTo > 0 && time && *time + length < m_hurriesUpTo;
    m_codec->skip_frame = isUnwanted ? AVDISCARD_NONREF : AVDISCARD_DEFAULT;
    ffmpeg().avcodec_send_packet(m_codec.get(), m_packet.get());
}

AvFrame TrackDecoder::decodedFrame()
{
    AvFrame frame(ffmpeg().av_frame_alloc());
    return ffmpeg().avcodec_receive_frame(m_codec.get(), frame.get()) == 0 ? std::move(frame) : nullptr;
}

AvFrame TrackDecoder::next()
{
    for (int packets = 0; m_codec && packets < mostFruitlessPackets; ++packets) {
        if (AvFrame frame = decodedFrame())
            return frame;
        if (!readPacket()) {
            ffmpeg().avcodec_send_packet(m_codec.get(), nullptr);
            return decodedFrame();
        }
        sendPacket();
    }
    return nullptr;
}

AvFrame TrackDecoder::keyFrame()
{
    if (!m_codec || !readPacket())
        return nullptr;
    sendPacket();
    if (AvFrame frame = decodedFrame())
        return frame;
    ffmpeg().avcodec_send_packet(m_codec.get(), nullptr);
    return decodedFrame();
}

bool TrackDecoder::seek(double seconds)
{
    constexpr double farthest = 1e18, roundingError = 1e-6;
    const double ticks = (m_start + seconds) / av_q2d(m_track.time_base);
    if (!m_codec || !(std::abs(ticks) < farthest))
        return false;
    if (ffmpeg().av_seek_frame(
            &m_format, m_track.index, int64_t(std::floor(ticks + roundingError)), AVSEEK_FLAG_BACKWARD)
        < 0)
        return false;
    m_holdsPacket = false;
    ffmpeg().avcodec_flush_buffers(m_codec.get());
    return true;
}

bool TrackDecoder::holdKeyPacket()
{
    for (int packets = 0; packets < mostFruitlessPackets && readPacket(); ++packets) {
        if (m_packet->flags & AV_PKT_FLAG_KEY)
            return m_holdsPacket = true;
    }
    return false;
}

std::optional<double> TrackDecoder::seekKeyFrame(double seconds)
{
    constexpr double sameTime = 0.001, farthestBack = 100;
    for (double back = 0; back < std::min(seconds, farthestBack); back = back * 3 + 1) {
        if (!seek(seconds - back) || !holdKeyPacket())
            continue;
        if (const std::optional<double> time = packetTime(); time && *time < seconds + sameTime)
            return *time < m_firstPacket + sameTime ? 0 : *time;
    }
    // The first frame may be decoded before it is shown, so it may come before time 0.
    if (!seek(-1) && !seek(0) && !seek(m_firstPacket))
        return {};
    return 0;
}

std::optional<double> TrackDecoder::timeAt(int64_t ticks) const
{
    if (ticks == AV_NOPTS_VALUE)
        return {};
    return double(ticks) * av_q2d(m_track.time_base) - m_start;
}

std::optional<double> TrackDecoder::packetTime() const
{
    return timeAt(m_packet->pts != AV_NOPTS_VALUE ? m_packet->pts : m_packet->dts);
}

std::optional<double> TrackDecoder::timeOf(const AVFrame &frame) const
{
    return timeAt(frame.best_effort_timestamp);
}
