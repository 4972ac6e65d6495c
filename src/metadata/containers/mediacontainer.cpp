#include "metadata/containers/mediacontainer.h"

#include <QFile>
#include <QFileInfo>
#include <limits>

static constexpr int bufferSize = 64 << 10;

// Gives libavformat access to the file. After damaged data, libavformat searches for the next frame up to the
// end, and an unfinished download can have gigabytes of zeros there. So this ends the file where a long run
// of zeros begins.
struct MediaContainer::Input {
    const std::unique_ptr<QIODevice> device;
    bool isPicture = false; // pictures may be black, which is all zeros
    qint64 end = std::numeric_limits<qint64>::max();
    qint64 zerosFrom = 0, zerosUpTo = 0;

    static int read(void *input, uint8_t *buffer, int size)
    {
        auto &self = *static_cast<Input *>(input);
        const qint64 start = self.device->pos();
        if (start >= self.end)
            return AVERROR_EOF;
        const qint64 count = self.device->read(reinterpret_cast<char *>(buffer), size);
        if (count <= 0)
            return count == 0 ? AVERROR_EOF : AVERROR(EIO);
        // Reads larger than the buffer are frames, which may be black.
        self.countZeros(start, size <= bufferSize ? QByteArrayView(buffer, count) : QByteArrayView());
        return start >= self.end ? AVERROR_EOF : int(count);
    }

    static int64_t seek(void *input, int64_t offset, int whence)
    {
        QIODevice &device = *static_cast<Input *>(input)->device;
        if (whence == AVSEEK_SIZE)
            return device.size();
        if (whence == SEEK_CUR)
            offset += device.pos();
        else if (whence == SEEK_END)
            offset += device.size();
        return offset >= 0 && device.seek(offset) ? offset : AVERROR(EIO);
    }

private:
    void countZeros(qint64 start, QByteArrayView bytes)
    {
        constexpr qint64 most = 64 << 20; // more than ten seconds of silence in any song
        const bool areZeros =
            !bytes.isEmpty() && std::ranges::all_of(bytes, [](char byte) { return byte == 0; });
        if (!areZeros || start < zerosFrom || start > zerosUpTo)
            zerosFrom = start;
        zerosUpTo = areZeros ? start + bytes.size() : start;
        if (zerosUpTo - zerosFrom > most && !isPicture)
            end = zerosFrom;
    }
};

namespace {
int refuseOpening(AVFormatContext *, AVIOContext **, const char *, int, AVDictionary **)
{
    return AVERROR(EPERM);
}

bool isCoverTrack(const AVStream *track)
{
    return track->disposition & AV_DISPOSITION_ATTACHED_PIC;
}
}

QString dictionaryText(const AVDictionary *keys, const char *key)
{
    const AVDictionaryEntry *entry = ffmpeg().av_dict_get(keys, key, nullptr, 0);
    return entry ? QString::fromUtf8(entry->value) : QString();
}

MediaContainer::MediaContainer(std::unique_ptr<QIODevice> file)
    : m_input(new Input{std::move(file)})
{
    m_io = ffmpeg().avio_alloc_context(static_cast<uint8_t *>(ffmpeg().av_malloc(bufferSize)), bufferSize, 0,
        m_input.get(), Input::read, nullptr, Input::seek);
    m_format = ffmpeg().avformat_alloc_context();
    m_format->pb = m_io;
    m_format->io_open = refuseOpening;
    m_format->protocol_whitelist = ffmpeg().av_strdup("none");
}

MediaContainer::~MediaContainer()
{
    ffmpeg().avformat_close_input(&m_format);
    ffmpeg().av_freep(&m_io->buffer);
    ffmpeg().avio_context_free(&m_io);
}

std::unique_ptr<MediaContainer> MediaContainer::open(const QString &path, const char *formats)
{
    auto file = std::make_unique<QFile>(path);
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return nullptr;
    return open(std::move(file), formats, path);
}

std::unique_ptr<MediaContainer> MediaContainer::open(
    std::unique_ptr<QIODevice> file, const char *formats, const QString &name)
{
    if (!file)
        return nullptr;
    ffmpeg().av_log_set_level(AV_LOG_QUIET);
    std::unique_ptr<MediaContainer> container(new MediaContainer(std::move(file)));
    container->m_format->format_whitelist = ffmpeg().av_strdup(formats);
    // The suffix helps with formats that have no signature.
    const QByteArray hint = "file." + QFileInfo(name).suffix().toUtf8();
    if (ffmpeg().avformat_open_input(&container->m_format, hint, nullptr, nullptr) != 0)
        return nullptr;
    container->m_input->isPicture = QByteArrayView(container->m_format->iformat->name).endsWith("_pipe");
    const bool tracksComeLater = container->m_format->ctx_flags & AVFMTCTX_NOHEADER;
    return tracksComeLater || !container->tracks().empty() ? std::move(container) : nullptr;
}

bool MediaContainer::isFormat(QByteArrayView name) const
{
    return QByteArray(m_format->iformat->name).split(',').contains(name);
}

bool MediaContainer::headTellsAll() const
{
    if (m_format->ctx_flags & AVFMTCTX_NOHEADER || duration() <= 0)
        return false;
    // In other formats, only the codec knows the pixel aspect ratio.
    const bool describesPictures = isFormat("mov") || isFormat("matroska");
    return std::ranges::all_of(tracks(), [&](const AVStream *track) {
        const AVCodecParameters &codec = *track->codecpar;
        if (codec.codec_type == AVMEDIA_TYPE_AUDIO)
            return codec.sample_rate > 0 && codec.ch_layout.nb_channels > 0;
        if (codec.codec_type != AVMEDIA_TYPE_VIDEO || isCoverTrack(track))
            return true;
        return describesPictures && codec.width > 0 && codec.height > 0 && track->avg_frame_rate.num > 0;
    });
}

void MediaContainer::examineTracks()
{
    if (!headTellsAll())
        examineCodecs();
}

// This decodes the first frames, which takes longer than making the still frame of a video.
void MediaContainer::examineCodecs()
{
    ffmpeg().avformat_find_stream_info(m_format, nullptr);
}

AVStream *MediaContainer::firstTrack(AVMediaType type) const
{
    for (AVStream *track : tracks()) {
        if (track->codecpar->codec_type == type && !isCoverTrack(track))
            return track;
    }
    return nullptr;
}

bool MediaContainer::endsEarly() const
{
    constexpr double lastPart = 0.05, shortest = 1;
    constexpr int mostPackets = 20'000; // between two key frames
    const double wanted = duration() * (1 - lastPart) - shortest;
    const int64_t start = m_format->start_time == AV_NOPTS_VALUE ? 0 : m_format->start_time;
    const int64_t place = start + int64_t(wanted * AV_TIME_BASE);
    if (wanted <= 0 || ffmpeg().av_seek_frame(m_format, -1, place, AVSEEK_FLAG_BACKWARD) < 0)
        return false;
    const AvPacket packet(ffmpeg().av_packet_alloc());
    for (int count = 0; count < mostPackets; ++count) {
        ffmpeg().av_packet_unref(packet.get());
        if (ffmpeg().av_read_frame(m_format, packet.get()) < 0)
            return true;
        const int64_t time = packet->pts == AV_NOPTS_VALUE ? packet->dts : packet->pts;
        const double clock = av_q2d(m_format->streams[packet->stream_index]->time_base);
        if (time == AV_NOPTS_VALUE || double(time + packet->duration) * clock * AV_TIME_BASE >= double(place))
            return false;
    }
    return false;
}

double MediaContainer::duration() const
{
    if (m_format->duration > 0)
        return double(m_format->duration) / AV_TIME_BASE;
    double longest = 0;
    for (const AVStream *track : tracks()) {
        if (track->duration > 0 && track->time_base.den > 0)
            longest =
                std::max(longest, double(track->duration) * track->time_base.num / track->time_base.den);
    }
    return longest;
}

qint64 MediaContainer::bitRate() const
{
    constexpr double highest = 1e15;
    if (m_format->bit_rate > 0)
        return m_format->bit_rate;
    const double seconds = duration();
    return seconds > 0 ? qint64(std::min(double(m_input->device->size()) * 8 / seconds, highest)) : 0;
}

QString MediaContainer::value(const char *key) const
{
    QString text = dictionaryText(m_format->metadata, key);
    for (const AVStream *track : tracks()) {
        if (text.isEmpty() && !isCoverTrack(track))
            text = dictionaryText(track->metadata, key);
    }
    return text;
}

QByteArray MediaContainer::cover() const
{
    for (const AVStream *track : tracks()) {
        if (isCoverTrack(track) && track->attached_pic.size > 0)
            return {reinterpret_cast<const char *>(track->attached_pic.data), track->attached_pic.size};
    }
    return {};
}

QList<MediaContainer::Chapter> MediaContainer::chapters() const
{
    QList<Chapter> chapters;
    for (const AVChapter *chapter : std::span(m_format->chapters, m_format->nb_chapters)) {
        chapters.append({double(chapter->start) * av_q2d(chapter->time_base),
            dictionaryText(chapter->metadata, "title")});
    }
    return chapters;
}
