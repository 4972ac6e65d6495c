/*
 * Loads ONNX models, runs them, and prepares pictures for them. A caller gets a size from
 * sizeForModels(), the pixels from colorsOf(), may shift their range, and passes them to
 * Network::run(). That borrows a loaded model from the pool, which uses load() to make new ones.
 */
#include "vision/engine/network.h"

#include "vision/engine/ownfolder.h"

#include <QPainter>
#include <opencv2/imgproc.hpp>

// Does nothing; its address tells folderOfLibraryWith() which library to look for.
static void here() { }

// The models are beside this library after a build, and in the program's data folder after an installation.
QString modelPath(const char *name)
{
    const QDir folder = folderOfLibraryWith(here);
    // QDir::filePath() leaves an absolute path as it is, so the second place may be absolute or
    // relative to the library.
    for (const char *place : {".", TAVROLIND_MODEL_FOLDER}) {
        const QString path = QDir::cleanPath(folder.filePath(place + QString('/') + name));
        if (QFileInfo::exists(path))
            return path;
    }
    return {};
}

Network::Network(const char *model, const char *layer)
    : m_model(model)
    , m_layer(layer)
    , m_pool([this] { return load(); })
{
}

std::unique_ptr<Network::Loaded> Network::load() const
{
    auto loaded = std::make_unique<Loaded>();
    loaded->net = cv::dnn::readNetFromONNX(QFile::encodeName(modelPath(m_model)).toStdString());
    if (m_layer.empty())
        loaded->ends = loaded->net.getUnconnectedOutLayersNames();
    // The full name of the layer isn't needed, only its end. If several match, the last one is
    // used.
    for (const cv::String &name : loaded->net.getLayerNames()) {
        if (!m_layer.empty() && name.ends_with(m_layer))
            loaded->ends = {name};
    }
    return loaded;
}

std::vector<cv::Mat> Network::run(const cv::Mat &picture)
{
    const cv::Mat input = cv::dnn::blobFromImage(picture);
    return m_pool.with([&](Loaded &loaded) {
        std::vector<cv::Mat> outputs;
        loaded.net.setInput(input);
        loaded.net.forward(outputs, loaded.ends);
        for (cv::Mat &output : outputs)
            output = output.clone(); // the next run overwrites this memory
        return outputs;
    });
}

cv::Mat colorsOf(const QImage &picture, QSize size)
{
    QImage opaque = picture;
    // Formats without alpha would lose the transparency, so the picture is painted on white first.
    if (picture.hasAlphaChannel()) {
        opaque = QImage(picture.size(), QImage::Format_RGB888);
        opaque.fill(Qt::white);
        QPainter(&opaque).drawImage(0, 0, picture);
    }
    opaque.convertTo(QImage::Format_RGB888);
    // Shares the memory of `opaque`, which must live until resize() has made its copy. QImage pads
    // its lines to multiples of 4 bytes, so a line of 5 pixels takes 16 bytes instead of 15.
    const cv::Mat pixels(opaque.height(), opaque.width(), CV_8UC3, const_cast<uchar *>(opaque.constBits()),
        opaque.bytesPerLine());
    cv::Mat scaled, colors;
    cv::resize(pixels, scaled, {size.width(), size.height()}, 0, 0, cv::INTER_AREA);
    scaled.convertTo(colors, CV_32F);
    return colors;
}

QSize sizeForModels(const QImage &picture, int longerSide)
{
    constexpr int step = 32;
    // Rounds to the nearest multiple, but at least to one step: 3000 x 2000 with a longer side of
    // 416 becomes 416 x 277, then 416 x 288.
    const auto rounded = [](int length) { return qMax(1, (length + step / 2) / step) * step; };
    const QSize size = picture.size().scaled(longerSide, longerSide, Qt::KeepAspectRatio);
    return {rounded(size.width()), rounded(size.height())};
}
