#include "core/formats/graypicture.h"

#include <array>
#include <cmath>
#include <numeric>

GrayPicture::GrayPicture(const QImage &picture, const QSize &size)
    : m_size(size.boundedTo({longestSide, longestSide}).expandedTo({1, 1}))
    , m_pixels(rowLength * longestSide)
    , m_sums((longestSide + 1) * (longestSide + 1))
{
    const QImage gray = picture.scaled(m_size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                            .convertToFormat(QImage::Format_Grayscale8);
    if (gray.isNull())
        return;
    qint64 total = 0;
    for (int y = 0; y < m_size.height(); ++y)
        total = std::accumulate(gray.constScanLine(y), gray.constScanLine(y) + m_size.width(), total);
    const int average = int(total / (m_size.width() * m_size.height()));
    for (int y = 0; y < m_size.height(); ++y) {
        Sums row;
        for (int x = 0; x < m_size.width(); ++x) {
            const int value = gray.constScanLine(y)[x] - average;
            m_pixels[size_t(y * rowLength + x)] = qint16(value);
            row.values += value;
            row.squares += value * value;
            const Sums &above = sumsTo(x + 1, y);
            m_sums[size_t((y + 1) * (longestSide + 1) + x + 1)] = {
                above.values + row.values, above.squares + row.squares};
        }
    }
}

GrayPicture::Sums GrayPicture::sumsOf(const QRect &part) const
{
    const auto &[left, top, right, bottom] =
        std::array{part.left(), part.top(), part.right() + 1, part.bottom() + 1};
    const Sums &all = sumsTo(right, bottom), &above = sumsTo(right, top), &before = sumsTo(left, bottom),
               &both = sumsTo(left, top);
    return {all.values - above.values - before.values + both.values,
        all.squares - above.squares - before.squares + both.squares};
}

double GrayPicture::likenessIn(const GrayPicture &whole) const
{
    constexpr int smallestPart = 8; // an eighth; even smaller ones fit almost anywhere
    const int count = m_size.width() * m_size.height();
    if (count * smallestPart < whole.m_size.width() * whole.m_size.height())
        return 0;
    const Sums own = sumsOf({{0, 0}, m_size});
    const double ownSpread = double(count) * own.squares - double(own.values) * own.values;
    double best = 0;
    for (int top = 0; top <= whole.m_size.height() - m_size.height(); ++top) {
        for (int left = 0; left <= whole.m_size.width() - m_size.width(); ++left) {
            int products = 0;
            for (int y = 0; y < m_size.height(); ++y) {
                const qint16 *row = &m_pixels[size_t(y * rowLength)];
                const qint16 *other = &whole.m_pixels[size_t((top + y) * rowLength + left)];
                for (int x = 0; x < longestSide; ++x) // a fixed number is many times faster
                    products += row[x] * other[x];
            }
            const Sums there = whole.sumsOf({{left, top}, m_size});
            const double spread =
                ownSpread * (double(count) * there.squares - double(there.values) * there.values);
            if (spread > 0)
                best = std::max(best,
                    std::abs(double(count) * products - double(own.values) * there.values)
                        / std::sqrt(spread));
        }
    }
    return best;
}
