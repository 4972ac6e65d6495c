/*
 * Chooses an ffmpeg program when the object is made and later runs it for single frames. If the
 * program is missing, this is logged once per object and thumbnails are null.
 */
#include "metadata/client/ffmpegconnector.h"

#include "core/base/log.h"
#include "platform/system/childprocess.h"

#include <QFileInfo>

const ffmpegConnector &ffmpegConnector::sharedManager()
{
    static const ffmpegConnector connector(tavLogAppSupportFolderPath());
    return connector;
}

ffmpegConnector::ffmpegConnector(const QString &dataFolder)
{
    const QFileInfo own(dataFolder + "/ffmpeg");
    // Without the first check, an empty folder would lead to "/ffmpeg" in the root folder.
    m_isPeoplesOwn = !dataFolder.isEmpty() && own.isFile() && own.isExecutable();
    m_path = m_isPeoplesOwn ? own.filePath() : platform::findProgram("ffmpeg");
    if (!hasFoundFFMPEG())
        TavLog("ffmpeg not found");
}

QString ffmpegConnector::ffprobePath() const
{
    const QFileInfo beside(QFileInfo(m_path).path() + "/ffprobe");
    return beside.isExecutable() ? beside.filePath() : platform::findProgram("ffprobe");
}

QImage ffmpegConnector::getOnlyThumbnailFor(const QString &path, const QString &formats) const
{
    constexpr int longestRunMs = 20'000;
    if (!hasFoundFFMPEG())
        return {};
    // "file:" keeps ffmpeg from taking a name with a colon for a protocol. The last "-" writes the
    // JPEG to standard output, from where it is decoded.
    const QStringList arguments = {"-v", "quiet", "-format_whitelist", formats, "-an", "-i", "file:" + path,
        "-vframes", "1", "-f", "image2pipe", "-vcodec", "mjpeg", "-q:v", "2", "-"};
    return QImage::fromData(platform::runOffline(m_path, arguments, longestRunMs).output, "jpeg");
}
