#include "metadata/containers/trackdecoder.h"

namespace {
constexpr int64_t mostPixels = 512 << 20;
// A track that gives nothing for so long gives nothing at all, and the file may be huge.
constexpr int mostFruitlessPackets = 2000;

AvCodec openDecoderFor(const AVStream &track)
{
    const AVCodec *codec = avcodec_find_decoder(track.codecpar->codec_id);
    AvCodec context(codec ? avcodec_alloc_context3(codec) : nullptr);
    if (!context || avcodec_parameters_to_context(context.get(), track.codecpar) < 0)
        return nullptr;
    context->pkt_timebase = track.time_base;
    context->max_pixels = mostPixels;
    context->thread_count = 1; // other files are being read beside this one
    AVDictionary *options = nullptr;
    av_dict_set(&options, "apply_trc", "iec61966_2_1", 0); // OpenEXR holds light, not what screens show
    const int error = avcodec_open2(context.get(), codec, &options);
    av_dict_free(&options);
    return error == 0 ? std::move(context) : nullptr;
}
}

TrackDecoder::TrackDecoder(MediaContainer &container, AVStream &track)
    : m_format(container.format())
    , m_track(track)
    , m_codec(openDecoderFor(track))
    , m_packet(av_packet_alloc())
{
    for (AVStream *other : container.tracks())
        other->discard = other == &track ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
}

bool TrackDecoder::readPacket()
{
    do {
        av_packet_unref(m_packet.get());
        if (av_read_frame(&m_format, m_packet.get()) < 0)
            return false;
    } while (m_packet->stream_index != m_track.index);
    return true;
}

AvFrame TrackDecoder::decodedFrame()
{
    AvFrame frame(av_frame_alloc());
    return avcodec_receive_frame(m_codec.get(), frame.get()) == 0 ? std::move(frame) : nullptr;
}

AvFrame TrackDecoder::next()
{
    for (int packets = 0; m_codec && packets < mostFruitlessPackets; ++packets) {
        if (AvFrame frame = decodedFrame())
            return frame;
        if (!readPacket()) {
            avcodec_send_packet(m_codec.get(), nullptr);
            return decodedFrame();
        }
        avcodec_send_packet(m_codec.get(), m_packet.get());
    }
    return nullptr;
}

AvFrame TrackDecoder::nextKeyFrame()
{
    for (int packets = 0; m_codec && packets < mostFruitlessPackets && readPacket(); ++packets) {
        if (!(m_packet->flags & AV_PKT_FLAG_KEY))
            continue;
        avcodec_send_packet(m_codec.get(), m_packet.get());
        AvFrame frame = decodedFrame();
        if (!frame) {
            avcodec_send_packet(m_codec.get(), nullptr);
            frame = decodedFrame();
        }
        avcodec_flush_buffers(m_codec.get());
        return frame;
    }
    return nullptr;
}

double TrackDecoder::startTime() const
{
    return m_track.start_time == AV_NOPTS_VALUE ? 0 : double(m_track.start_time) * av_q2d(m_track.time_base);
}

bool TrackDecoder::seek(double seconds)
{
    constexpr double farthest = 1e18;
    const double ticks = (startTime() + seconds) / av_q2d(m_track.time_base);
    if (!m_codec || !(std::abs(ticks) < farthest))
        return false;
    if (av_seek_frame(&m_format, m_track.index, std::llround(ticks), AVSEEK_FLAG_BACKWARD) < 0)
        return false;
    avcodec_flush_buffers(m_codec.get());
    return true;
}

std::optional<double> TrackDecoder::timeOf(const AVFrame &frame) const
{
    if (frame.best_effort_timestamp == AV_NOPTS_VALUE)
        return {};
    return double(frame.best_effort_timestamp) * av_q2d(m_track.time_base) - startTime();
}
