/*
 * Measures how much a picture looks like a part of another, by comparing local contrast instead of
 * brightness. The constructor scales the picture, turns each pixel into its contrast with the
 * surroundings, and adds up the squares of these values in a table. likenessIn() then moves the
 * middle of this picture over the whole one, and likenessAt() rates each place. The tables make
 * the cost of a sum independent of the size of its area.
 */
#include "core/formats/graypicture.h"

#include <cmath>

namespace {
// Tells the average brightness around each pixel.
class Surroundings {
public:
    // Each entry is the sum of the current row so far plus the entry above it. For rows 1 2 and 3
    // 4, the last entry is 7 + 3 = 10. The first row and column stay 0, so average() needs no
    // special case at the edges.
    explicit Surroundings(const QImage &gray)
        : m_size(gray.size())
        , m_sums(size_t((m_size.width() + 1) * (m_size.height() + 1)))
    {
        for (int y = 0; y < m_size.height(); ++y) {
            int row = 0;
            for (int x = 0; x < m_size.width(); ++x) {
                row += gray.constScanLine(y)[x];
                m_sums[at(x + 1, y + 1)] = m_sums[at(x + 1, y)] + row;
            }
        }
    }

    // The square is cut off at the edges and divided by the pixels that remain: at a corner,
    // distance 2 covers 3 by 3 pixels instead of 5 by 5.
    float average(int x, int y, int distance) const
    {
        const int left = std::max(0, x - distance), right = std::min(m_size.width(), x + distance + 1),
                  top = std::max(0, y - distance), bottom = std::min(m_size.height(), y + distance + 1);
        const int sum = m_sums[at(right, bottom)] - m_sums[at(right, top)] - m_sums[at(left, bottom)]
            + m_sums[at(left, top)];
        return float(sum) / float((right - left) * (bottom - top));
    }

private:
    size_t at(int x, int y) const { return size_t(y * (m_size.width() + 1) + x); }

    QSize m_size;
    std::vector<int> m_sums; // of all pixels above and to the left
};
}

// All pages have much the same margins, so only details count.
template <int side>
GrayPictureOf<side>::GrayPictureOf(const QImage &picture, const QSize &size)
    : m_size(size.boundedTo({longestSide, longestSide}).expandedTo({1, 1}))
    , m_pixels(2 * longestSide * longestSide)
    , m_middlePixels(m_pixels.size())
    , m_squares((longestSide + 2) * (longestSide + 2))
{
    constexpr int near = side > 80 ? 2 : 1, around = 8;
    // What was around the edge may have been cut off. Long receipts have little else.
    const int edge = std::min(6, std::min(m_size.width(), m_size.height()) / 8 * 2);
    // The edge is 4 for a shorter side of 20, and 0 below 8, so the middle is never empty.
    m_middle = QRect({0, 0}, m_size).adjusted(edge, edge, -edge, -edge);
    constexpr float steps = 320 / side; // in each level of gray; more could be too much for the sums
    const QImage gray = picture.convertToFormat(QImage::Format_Grayscale8)
                            .scaled(m_size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                            .convertToFormat(QImage::Format_Grayscale8);
    if (gray.isNull())
        return;
    const Surroundings surroundings(gray);
    const auto contrast = [&](int x, int y) {
        // Even areas give about 0, and pixels darker than their surroundings give negative values.
        return int(steps * (surroundings.average(x, y, near) - surroundings.average(x, y, around)));
    };
    for (int y = 0; y < m_size.height(); ++y) {
        for (int x = 0; x < m_size.width(); ++x) {
            const int value = contrast(x, y);
            m_pixels[pixelAt(x, y)] = qint16(value);
            // The middle is stored from 0, 0 on, without the edge, so likenessAt() starts at the
            // first pixel of each row.
            if (m_middle.contains(x, y))
                m_middlePixels[pixelAt(x - edge, y - edge)] = qint16(value);
            // Steps of 2 make each entry a sum over every second pixel in both directions.
            m_squares[sumAt(x + 2, y + 2)] = m_squares[sumAt(x + 2, y)] + m_squares[sumAt(x, y + 2)]
                - m_squares[sumAt(x, y)] + value * value;
        }
    }
}

template <int side>
double GrayPictureOf<side>::squaresIn(const QRect &part) const
{
    // Rounded up to an even distance, because only entries 2 apart belong to the same sum. A width
    // of 5 becomes 6 and covers columns 0, 2 and 4.
    const int right = part.left() + (part.width() + 1) / 2 * 2,
              bottom = part.top() + (part.height() + 1) / 2 * 2;
    return m_squares[sumAt(right, bottom)] - m_squares[sumAt(right, part.top())]
        - m_squares[sumAt(part.left(), bottom)] + m_squares[sumAt(part.left(), part.top())];
}

template <int side>
double GrayPictureOf<side>::likenessAt(const QPoint &place, const GrayPictureOf &whole) const
{
    const QRect there = m_middle.translated(place);
    int products = 0;
    for (int y = 0; y < m_middle.height(); y += 2) {
        const qint16 *row = &m_middlePixels[pixelAt(0, y)];
        const qint16 *other = &whole.m_pixels[pixelAt(there.x(), there.y() + y)];
        for (int x = 0; x < longestSide / 2; ++x) // a fixed number is many times faster
            products += row[x] * other[x];
    }
    // Dividing by both strengths makes strong and weak contrast comparable. Because of std::abs(),
    // an inverted picture counts as alike, too. Without any contrast the result is 0.
    const double squares = squaresIn(m_middle) * whole.squaresIn(there);
    return squares > 0 ? std::abs(products) / std::sqrt(squares) : 0;
}

template <int side>
double GrayPictureOf<side>::likenessIn(const GrayPictureOf &whole) const
{
    constexpr int smallestPart = 8; // an eighth; even smaller ones fit almost anywhere
    constexpr double promising = 0.6; // others aren't worth the time for the places between
    const QSize room = whole.m_size - m_size;
    // A picture of 100 by 100 is refused in one of 300 by 300, as 80000 is less than 90000. If
    // this picture is wider or higher than the whole one, the loops below find no place and the
    // result is 0.
    if (m_size.width() * m_size.height() * smallestPart < whole.m_size.width() * whole.m_size.height())
        return 0;
    double best = 0;
    // Even places come first; the second round tries all of them, but only after a promising first
    // one.
    for (const int step : {2, 1}) {
        for (int top = 0; top <= room.height(); top += step) {
            for (int left = 0; left <= room.width(); left += step)
                best = std::max(best, likenessAt({left, top}, whole));
        }
        if (best < promising)
            break;
    }
    return best;
}

// The templates are defined only in this file, so each size that others use has to be instantiated
// here.
template class GrayPictureOf<GrayPicture::longestSide>;
template class GrayPictureOf<FineGrayPicture::longestSide>;
