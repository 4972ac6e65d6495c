/*
 * Sums up a picture in a few colors and compares such colors. Both finders visit the pixels
 * through forEachPixel: one counts them in a grid of 16 steps per component, the other averages
 * their squares. Components are fractions of 1, the scale that colorsAreSimilar expects.
 */
#include "mediatools/similarity/colorfinder.h"

#include <array>
#include <numeric>

template <typename Visit>
static void forEachPixel(const QImage &picture, const Visit &visit)
{
    // Only a 32-bit format lets a line be read as QRgb. Premultiplying darkens transparent pixels,
    // so fully transparent ones count as black.
    const QImage pixels = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < pixels.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(pixels.constScanLine(y));
        std::for_each_n(line, pixels.width(), visit);
    }
}

QList<RgbColor> TavColorFinder::mostUsedColorsForImage(const QImage &picture, int number)
{
    constexpr int steps = 16, keys = steps * steps * steps;
    std::array<quint32, keys> counts = {};
    forEachPixel(picture, [&](QRgb pixel) {
        // Red 200, green 100 and blue 50 are in steps 12, 6 and 3, so their key is 12 + 6 * 16 + 3
        // * 256 = 876.
        ++counts[size_t(
            qRed(pixel) / steps + qGreen(pixel) / steps * steps + qBlue(pixel) / steps * steps * steps)];
    });
    std::vector<int> used(keys);
    std::iota(used.begin(), used.end(), 0);
    std::erase_if(used, [&](int key) { return counts[size_t(key)] == 0; });
    // Colors with equal counts stay in the order of their keys, which keeps the result repeatable.
    std::ranges::stable_sort(used, std::greater(), [&](int key) { return counts[size_t(key)]; });
    QList<RgbColor> colors;
    for (const int key : std::span(used).first(qMin(used.size(), size_t(number)))) {
        const auto part = [](int step) { return double(step % steps) / steps; };
        colors << RgbColor{part(key), part(key / steps), part(key / steps / steps)};
    }
    return colors;
}

RgbColor TavColorFinder::primaryColorInImage(const QImage &picture)
{
    quint64 red = 0, green = 0, blue = 0;
    forEachPixel(picture, [&](QRgb pixel) {
        red += quint64(qRed(pixel) * qRed(pixel));
        green += quint64(qGreen(pixel) * qGreen(pixel));
        blue += quint64(qBlue(pixel) * qBlue(pixel));
    });
    // At least 1, so an empty picture gives black instead of dividing by zero.
    const double pixels = qMax(1.0, double(picture.width()) * picture.height());
    const auto mean = [&](quint64 squares) { return std::sqrt(double(squares) / pixels) / 255; };
    return {mean(red), mean(green), mean(blue)};
}

bool colorsAreSimilar(const RgbColor &one, const RgbColor &other)
{
    constexpr int most = 16; // out of 255
    // Neighboring steps of the most used colors differ by 255 / 16, which rounds to 16, so they
    // still count as similar.
    const auto isNear = [](double a, double b) { return std::abs(std::round((a - b) * 255)) <= most; };
    return isNear(one.red, other.red) && isNear(one.green, other.green) && isNear(one.blue, other.blue);
}
