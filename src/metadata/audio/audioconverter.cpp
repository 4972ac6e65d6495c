/*
 * Converts the beginning of an audio file, up to m_duration seconds, to a small AAC preview in
 * memory: one channel in a "mov" container. Frames go from TrackDecoder through PreviewResampler,
 * which turns them into mono samples, to PreviewWriter, which regroups them for the encoder and
 * writes the packets to a buffer. Both classes keep the last FFmpeg result, where a negative value
 * means failure, and convertAudioFile() stops its loop when either has failed.
 */
#include "metadata/audio/audioconverter.h"

#include "core/base/log.h"
#include "metadata/containers/trackdecoder.h"

#include <QBuffer>
#include <algorithm>

namespace {
constexpr int previewSampleRate = 12'000, previewBitRate = 16'000;

// Serves as the resampler's output and the encoder's input, so it must agree with what start()
// sets in the encoder. The frame has no sample buffer yet: swr_convert_frame() or
// av_frame_get_buffer() adds one.
AvFrame previewFrame()
{
    AvFrame frame(ffmpeg().av_frame_alloc());
    frame->format = AV_SAMPLE_FMT_FLTP;
    frame->sample_rate = previewSampleRate;
    ffmpeg().av_channel_layout_default(&frame->ch_layout, 1);
    return frame;
}

// Converts audio in any format to the preview's format. The input format may change in the middle of a file.
class PreviewResampler {
public:
    // Without this option, mixed channels could be louder than the maximum.
    PreviewResampler() { ffmpeg().av_opt_set_double(m_context.get(), "rematrix_maxval", 1, 0); }

    bool hasFailed() const { return m_error < 0; }

    QList<float> convert(AVFrame *sound) // null: returns the samples that are still buffered
    {
        const AvFrame frame = previewFrame();
        const auto hasNoLayout = [&] { return sound && sound->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC; };
        constexpr int mostUsualSpeakers = 8; // more channels without a layout are a field recorder's tracks
        // Up to 8 channels get the default layout for their number, such as stereo for 2, and are
        // then mixed by speaker. Larger numbers remain without a layout and go to mixEqually().
        if (hasNoLayout() && sound->ch_layout.nb_channels <= mostUsualSpeakers)
            ffmpeg().av_channel_layout_default(&sound->ch_layout, sound->ch_layout.nb_channels);
        // A matrix can only be set before the resampler is initialized, which the first conversion
        // does.
        if (hasNoLayout() && !ffmpeg().swr_is_initialized(m_context.get()))
            mixEqually(*sound, *frame);
        m_error = ffmpeg().swr_convert_frame(m_context.get(), frame.get(), sound);
        // An initialized resampler refuses a frame whose format differs from the one it was set up
        // for. Once closed, it takes its settings from the frame it is given, so the same frame is
        // tried again.
        if (m_error == AVERROR_INPUT_CHANGED) {
            ffmpeg().swr_close(m_context.get());
            m_error = ffmpeg().swr_convert_frame(m_context.get(), frame.get(), sound);
        }
        // With a single planar channel, data[0] holds all the samples. They are copied, because
        // the frame is released on return.
        const auto *samples = reinterpret_cast<const float *>(frame->data[0]);
        return hasFailed() || !samples ? QList<float>() : QList<float>(samples, samples + frame->nb_samples);
    }

private:
    // The tracks of a field recorder may not match any speaker layout.
    void mixEqually(const AVFrame &sound, const AVFrame &preview)
    {
        constexpr int mostChannels = 64; // limit of the resampler
        const int channels = sound.ch_layout.nb_channels;
        // The layouts must be configured first, as they determine the size of the matrix. It has
        // one row, for the mono output: 16 tracks get a weight of 1/16 each, so the sum can't
        // exceed full scale.
        if (channels <= mostChannels && ffmpeg().swr_config_frame(m_context.get(), &preview, &sound) == 0)
            ffmpeg().swr_set_matrix(
                m_context.get(), QList<double>(channels, 1.0 / channels).constData(), channels);
    }

    const std::unique_ptr<SwrContext, AvRelease<&FfmpegCalls::swr_free>> m_context{ffmpeg().swr_alloc()};
    int m_error = 0;
};

// Encodes samples to a file in memory. After an error, it does nothing.
class PreviewWriter {
public:
    PreviewWriter()
    {
        constexpr int bufferSize = 16 << 10;
        m_file.open(QIODevice::WriteOnly);
        // The callbacks receive the address of m_file, so the writer must stay where it is. The 1
        // makes the context writable.
        m_io = ffmpeg().avio_alloc_context(static_cast<uint8_t *>(ffmpeg().av_malloc(bufferSize)), bufferSize,
            1, &m_file, nullptr, write, seek);
        m_error = start();
    }
    PreviewWriter(const PreviewWriter &) = delete;
    ~PreviewWriter()
    {
        ffmpeg().avformat_free_context(m_format);
        // FFmpeg may have replaced the buffer, so the one that m_io has now is freed.
        // avio_context_free() doesn't do that itself.
        ffmpeg().av_freep(&m_io->buffer);
        ffmpeg().avio_context_free(&m_io);
    }

    // Includes samples that aren't encoded yet, so the caller can tell how many are still needed.
    qint64 samples() const { return m_encoded + m_waiting.size(); }
    bool hasFailed() const { return m_error < 0; }

    void add(const QList<float> &samples)
    {
        m_waiting += samples;
        // The error is tested first, because after a failed start() there may be no encoder. With
        // a frame size of 1024, 2500 waiting samples give two frames, and 452 go on waiting.
        while (!hasFailed() && m_waiting.size() >= m_encoder->frame_size)
            m_error = encodeWaiting(m_encoder->frame_size);
    }

    QByteArray finish()
    {
        // The order matters: the remaining samples form a last, shorter frame, null makes the
        // encoder hand over what it still holds, and the trailer completes the file. After an
        // error, the remaining steps are skipped and the result is empty.
        if (!hasFailed() && !m_waiting.isEmpty())
            m_error = encodeWaiting(int(m_waiting.size()));
        if (!hasFailed())
            m_error = encode(nullptr);
        if (!hasFailed())
            m_error = ffmpeg().av_write_trailer(m_format);
        if (!hasFailed())
            return m_file.data();
        char reason[AV_ERROR_MAX_STRING_SIZE] = {};
        ffmpeg().av_strerror(m_error, reason, sizeof reason);
        TavLog("AVWriter failure: " + QString::fromUtf8(reason));
        return {};
    }

private:
    static int write(void *file, auto *bytes, int size) // constant bytes in newer versions of the library
    {
        return int(static_cast<QBuffer *>(file)->write(reinterpret_cast<const char *>(bytes), size));
    }
    static int64_t seek(void *file, int64_t position, int whence)
    {
        // Writing this container involves going back to fill in sizes. Only absolute positions are
        // supported; other requests, such as asking for the size, return an error.
        return whence == SEEK_SET && static_cast<QBuffer *>(file)->seek(position) ? position : AVERROR(EIO);
    }

    int start()
    {
        const AVCodec *codec = ffmpeg().avcodec_find_encoder(AV_CODEC_ID_AAC);
        if (!codec || ffmpeg().avformat_alloc_output_context2(&m_format, nullptr, "mov", nullptr) < 0)
            return AVERROR_ENCODER_NOT_FOUND;
        m_encoder.reset(ffmpeg().avcodec_alloc_context3(codec));
        m_encoder->sample_fmt = AV_SAMPLE_FMT_FLTP;
        m_encoder->sample_rate = previewSampleRate;
        ffmpeg().av_channel_layout_default(&m_encoder->ch_layout, 1);
        m_encoder->bit_rate = previewBitRate;
        m_encoder->time_base = {1, previewSampleRate};
        // The container keeps the encoder's setup data in its header, not in the packets. The flag
        // has to be set before the encoder is opened.
        m_encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        if (const int error = ffmpeg().avcodec_open2(m_encoder.get(), codec, nullptr); error < 0)
            return error;
        // Like the encoder, the file measures time in samples.
        AVStream *track = ffmpeg().avformat_new_stream(m_format, nullptr);
        track->time_base = m_encoder->time_base;
        // avformat_write_header() already writes through this. Its result can be positive on
        // success, which is why only negative values count as errors.
        m_format->pb = m_io;
        const int error = ffmpeg().avcodec_parameters_from_context(track->codecpar, m_encoder.get());
        return error < 0 ? error : ffmpeg().avformat_write_header(m_format, nullptr);
    }

    int encodeWaiting(int count)
    {
        const AvFrame frame = previewFrame();
        frame->nb_samples = count;
        // The time is the number of samples encoded before this frame: 0, 1024, 2048 and so on
        // with frames of 1024.
        frame->pts = m_encoded;
        if (const int error = ffmpeg().av_frame_get_buffer(frame.get(), 0); error < 0)
            return error;
        std::copy_n(m_waiting.begin(), count, reinterpret_cast<float *>(frame->data[0]));
        m_waiting.remove(0, count);
        m_encoded += count;
        return encode(frame.get());
    }

    int encode(const AVFrame *frame) // null at the end
    {
        const AvPacket packet(ffmpeg().av_packet_alloc());
        int error = ffmpeg().avcodec_send_frame(m_encoder.get(), frame);
        // A frame can yield no packet or several. The loop ends when the encoder wants more input
        // or is finished, and neither is kept as an error. Packets keep their times, as track and
        // encoder were given the same time base.
        while (error >= 0 && ffmpeg().avcodec_receive_packet(m_encoder.get(), packet.get()) == 0)
            error = ffmpeg().av_write_frame(m_format, packet.get());
        return error;
    }

    QBuffer m_file;
    AVIOContext *m_io = nullptr;
    AVFormatContext *m_format = nullptr;
    AvCodec m_encoder;
    // Samples that don't fill a frame yet.
    QList<float> m_waiting;
    qint64 m_encoded = 0;
    int m_error = 0;
};
}

QByteArray miAudioConverter::convertAudioFile(const QString &path) const
{
    const auto container =
        MediaContainer::open(path, "mp3,mov,aac,aiff,wav,caf,flac,dsf,amr,ogg,matroska,asf");
    if (container)
        container->examineTracks();
    AVStream *track = container ? container->firstTrack(AVMEDIA_TYPE_AUDIO) : nullptr;
    if (!track)
        return {};

    TrackDecoder decoder(*container, *track);
    PreviewResampler resampler;
    PreviewWriter writer;
    // At 12,000 samples a second, 30 seconds are 360,000 samples. The conversion to 64 bits comes
    // before the multiplication, so that long durations don't overflow an int.
    const qint64 wanted = qint64(m_duration) * previewSampleRate;
    for (bool goesOn = true; goesOn && writer.samples() < wanted && !writer.hasFailed();) {
        const AvFrame sound = decoder.next();
        // At the end of the track, `sound` is null, and this call fetches what the resampler still
        // holds before the loop ends. mid() cuts off samples beyond the wanted length.
        writer.add(resampler.convert(sound.get()).mid(0, wanted - writer.samples()));
        goesOn = sound && !resampler.hasFailed();
    }
    // If the resampler failed, the samples converted until then still make a preview. A failed
    // writer is finished even without samples, so that the reason gets logged.
    return writer.samples() > 0 || writer.hasFailed() ? writer.finish() : QByteArray();
}
