/*
 * Opens a video, works out how its first video track must be stretched and turned, and decodes
 * single frames in that form. open() refuses tracks without a positive size before a Movie exists.
 * The decoder is created at the first request for a frame and kept, so its position is shared
 * state: frameAt() and stillAt() seek first, decodeUpTo() reads on from wherever the decoder
 * stands, and shown() scales and turns the frame.
 */
#include "metadata/movies/movie.h"

#include <cmath>
#include <cstring>

const char *const Movie::formats = "mov,matroska,avi,flv,asf,mpeg,mpegts,mpegvideo,m4v,h264,hevc,mxf,dv,cine";

namespace {
constexpr int longestShownSide = 65535;

// Only quarter turns and mirroring are supported. Any other angle is rounded to the nearest quarter turn.
QTransform turnOf(const AVStream &video)
{
    qint32 matrix[9];
    const QByteArrayView data = sideDataOf(video, AV_PKT_DATA_DISPLAYMATRIX);
    // Without a complete matrix, the picture isn't turned.
    if (size_t(data.size()) < sizeof matrix)
        return {};
    std::memcpy(matrix, data.data(), sizeof matrix);
    const auto sign = [&](int index) { return matrix[index] < 0 ? -1.0 : 1.0; };
    // Compares doubles because the absolute value of the lowest 32-bit integer would overflow. A
    // matrix that begins 0, 65536, 0, -65536 lies on its side and becomes the transform 0, 1, -1,
    // 0.
    const bool liesOnItsSide = std::abs(double(matrix[1])) > std::abs(double(matrix[0]));
    return liesOnItsSide ? QTransform(0, sign(1), sign(3), 0, 0, 0)
                         : QTransform(sign(0), 0, 0, sign(4), 0, 0);
}

QSize naturalSizeOf(AVFormatContext &format, AVStream &video)
{
    // Stretches the width if the pixels aren't square: 720 x 576 with pixels of 16:15 becomes 768
    // x 576. A numerator of 0 means that the shape is unknown, and the width stays.
    const AVRational pixel = ffmpeg().av_guess_sample_aspect_ratio(&format, &video, nullptr);
    const qint64 width =
        pixel.num > 0 ? qint64(video.codecpar->width) * pixel.num / pixel.den : video.codecpar->width;
    return {
        int(std::min<qint64>(width, longestShownSide)), std::min(video.codecpar->height, longestShownSide)};
}
}

// The size is read through m_container, because the parameter has already been moved from. This
// relies on m_container being declared before m_naturalSize. The stream belongs to the container,
// so the reference is valid as long as the Movie owns it.
Movie::Movie(const QString &path, std::unique_ptr<MediaContainer> container, AVStream &video)
    : m_path(path)
    , m_container(std::move(container))
    , m_video(video)
    , m_turn(turnOf(video))
    , m_naturalSize(naturalSizeOf(m_container->format(), video))
{
}

std::unique_ptr<Movie> Movie::open(const QString &path, Look look)
{
    std::unique_ptr<MediaContainer> container = MediaContainer::open(path, formats);
    if (!container)
        return nullptr;
    if (look == IntoCodecs)
        container->examineCodecs();
    else
        container->examineTracks();
    AVStream *video = container->firstTrack(AVMEDIA_TYPE_VIDEO);
    if (!video || video->codecpar->width <= 0 || video->codecpar->height <= 0)
        return nullptr;
    return std::unique_ptr<Movie>(new Movie(path, std::move(container), *video));
}

double Movie::frameRate() const
{
    // Above that, the guess is just the track's clock rate.
    constexpr double highest = 1e7, highestGuessed = 999;
    // A rate of 0/0 becomes NaN, for which the comparisons below fail, so two unset rates give 0.
    const double average = av_q2d(m_video.avg_frame_rate), guessed = av_q2d(m_video.r_frame_rate);
    // Newer versions of the library return the clock rate as the average of DV files.
    const bool isClock = guessed > 0 && guessed < average && average == av_q2d(av_inv_q(m_video.time_base));
    if (average > 0 && average <= highest && !isClock)
        return average;
    return guessed > 0 && guessed <= highestGuessed ? guessed : 0;
}

QSize Movie::size() const
{
    // On a quarter turn, m11 is 0 and the sides change places: 1920 x 1080 becomes 1080 x 1920.
    return m_turn.m11() == 0 ? m_naturalSize.transposed() : m_naturalSize;
}

TrackDecoder &Movie::decoder()
{
    return m_decoder ? *m_decoder : m_decoder.emplace(*m_container, m_video);
}

QImage Movie::shown(const AvFrame &frame, int longestSide) const
{
    if (!frame)
        return {};
    // Limits the size if the file's header claims an absurd one.
    longestSide = std::min(longestSide, 2 * std::max(frame->width, frame->height));
    QSize size = m_naturalSize;
    // A limit of 640 makes 640 x 360 of 1920 x 1080. The short side of a very narrow picture could
    // round to 0, hence the minimum of 1.
    if (std::max(size.width(), size.height()) > longestSide)
        size = size.scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1});
    // Scaling comes first because the natural size is that before the turn.
    return imageOfFrame(*frame, size).transformed(m_turn);
}

QImage Movie::decodeUpTo(double seconds, int longestSide)
{
    // Bounds the work if the times in the file never reach the wanted one.
    constexpr int mostFrames = 2000;
    constexpr double sameTime = 0.001, lastStretch = 0.2, usualRate = 25;
    decoder().hurryUpTo(seconds - lastStretch);
    AvFrame last;
    double time = 0;
    for (int count = 0; count < mostFrames; ++count) {
        AvFrame frame = decoder().next();
        if (!frame)
            break;
        // A frame without a time is placed one frame after the previous one, 0.04 seconds if the
        // rate is unknown.
        time = decoder().timeOf(*frame).value_or(time + 1 / (frameRate() > 0 ? frameRate() : usualRate));
        // Keeps the latest frame that begins no later than the wanted time, or the very first one
        // if all begin later. At 25 frames per second, 2.01 seconds gives the frame of 2.00: the
        // one of 2.04 is not kept but ends the loop.
        if (!last || time < seconds + sameTime)
            last = std::move(frame);
        if (time > seconds - sameTime)
            break;
    }
    return shown(last, longestSide);
}

QImage Movie::frameAt(double seconds, int longestSide)
{
    decoder().seekKeyFrame(seconds);
    return decodeUpTo(seconds, longestSide);
}

QImage Movie::stillAt(double seconds, int longestSide)
{
    // A key frame at 0, or an unknown one, could be the first frame, so decoding goes on to the
    // wanted time. The seek has already been done.
    if (decoder().seekKeyFrame(seconds).value_or(0) == 0)
        return decodeUpTo(seconds, longestSide);
    const QImage key = shown(decoder().keyFrame(), longestSide);
    // frameAt() seeks again, as the attempt to decode the key frame may have moved the decoder.
    return key.isNull() ? frameAt(seconds, longestSide) : key;
}
