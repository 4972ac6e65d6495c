/*
 * Finds the frames of faces by running a model on the picture at two sizes and merging the
 * results. facesAt() turns the cells of one run into scored frames in pixels of the original
 * picture, so that the frames of both runs can be compared. find() then keeps the best frame of
 * each face.
 */
#include "vision/engine/facefinder.h"

#include <cmath>

namespace {

struct FoundFace {
    QRectF frame;
    float score;
};

constexpr int cellSize = 4; // in pixels
constexpr float least = 0.75;

// Reads the model's output, which is arranged in blocks of 2 x 2 cells. The channels of the four cells follow
// each other.
class CellReader {
public:
    explicit CellReader(const cv::Mat &blocks)
        : m_blocks(blocks)
        , m_channels(blocks.size[1] / 4)
    {
    }
    int rows() const { return m_blocks.size[2] * 2; }
    int columns() const { return m_blocks.size[3] * 2; }
    float at(int row, int column, int channel) const
    {
        // For example, with four channels, row 3 and column 4 are the third cell of their block,
        // so channel 1 is at index (1 * 2 + 0) * 4 + 1 = 9, in block row 1 and block column 2.
        const int index = (row % 2 * 2 + column % 2) * m_channels + channel;
        return m_blocks.ptr<float>(0, index, row / 2)[column / 2];
    }

private:
    // Only a reference, so the outputs must outlive the reader.
    const cv::Mat &m_blocks;
    const int m_channels;
};

QList<FoundFace> facesAt(Network &network, const QImage &picture, int longerSide)
{
    const QSize size = sizeForModels(picture, longerSide);
    const std::vector<cv::Mat> outputs = network.run(colorsOf(picture, size) / 127.5 - cv::Scalar::all(1));
    const CellReader scores(outputs.at(0));
    // The distance from the center of the cell to that of the face, and the face's size, in pixels.
    const CellReader boxes(outputs.at(1));
    // Two factors, because sizeForModels() rounds each side on its own and may change the
    // proportions a little.
    const qreal across = qreal(picture.width()) / size.width();
    const qreal down = qreal(picture.height()) / size.height();
    QList<FoundFace> found;
    for (int row = 0; row < scores.rows(); ++row) {
        for (int column = 0; column < scores.columns(); ++column) {
            const float score = 1 / (1 + std::exp(-scores.at(row, column, 0)));
            if (score < least)
                continue;
            // The middle of column 10 is at 10.5 * 4 = 42 pixels, to which the model's offset is
            // added. This is still in pixels of the scaled picture.
            const QPointF center((column + 0.5) * cellSize + boxes.at(row, column, 0),
                (row + 0.5) * cellSize + boxes.at(row, column, 1));
            const QPointF half(boxes.at(row, column, 2) / 2, boxes.at(row, column, 3) / 2);
            const QPointF corner = center - half;
            found << FoundFace{
                {corner.x() * across, corner.y() * down, half.x() * 2 * across, half.y() * 2 * down}, score};
        }
    }
    return found;
}

qreal areaOf(const QRectF &frame)
{
    return frame.width() * frame.height();
}

// Several cells find the same face, and so can both searches.
bool isSameFace(const QRectF &one, const QRectF &other)
{
    // Compares with the smaller frame, so that a small frame inside a large one counts as the same
    // face, however much their sizes differ.
    return areaOf(one & other) > 0.4 * qMin(areaOf(one), areaOf(other));
}

}

QList<QRect> FaceFinder::find(const QImage &picture)
{
    // Each size has its own network, because switching one network between sizes takes extra time.
    QList<FoundFace> found = facesAt(m_near, picture, 192) + facesAt(m_far, picture, 384);
    // The loop below keeps the first frame of a face and drops later ones that overlap it, so the
    // best score must come first. This also gives the result its order.
    std::sort(found.begin(), found.end(), [](const auto &a, const auto &b) { return a.score > b.score; });
    QList<QRectF> frames;
    for (const FoundFace &face : found) {
        const auto isSame = [&](const QRectF &frame) { return isSameFace(frame, face.frame); };
        if (std::none_of(frames.begin(), frames.end(), isSame))
            frames << face.frame;
    }
    // Rounds outwards to whole pixels, then cuts off what extends beyond the picture's edge.
    QList<QRect> faces;
    for (const QRectF &frame : frames)
        faces << (frame.toAlignedRect() & picture.rect());
    return faces;
}
