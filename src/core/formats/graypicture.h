#pragma once

#include <QImage>
#include <vector>

// A small gray copy of a picture. It tells whether people have made one picture from another by cropping it
// or by changing its colors.
template <int side>
class GrayPictureOf {
public:
    static constexpr int longestSide = side;

    GrayPictureOf() = default;
    GrayPictureOf(const QImage &picture, const QSize &size); // cut at the longest side

    const QSize &size() const { return m_size; }
    // How much the brightness of both goes up and down together where this one fits best into the other: 1 if
    // it does so everywhere or if one is the negative of the other, and about 0 for different pictures. 0 if
    // this one is larger.
    double likenessIn(const GrayPictureOf &whole) const;

private:
    // Comparing every other pixel of every other row is enough. In each row, the even ones come first, so
    // that those to compare are side by side. The second half of a row is empty, so that all can be read to
    // the end.
    static size_t pixelAt(int x, int y) { return size_t((2 * y + x % 2) * longestSide + x / 2); }
    static size_t sumAt(int x, int y) { return size_t(y * (longestSide + 2) + x); }
    double squaresIn(const QRect &part) const;
    double likenessAt(const QPoint &place, const GrayPictureOf &whole) const;

    QSize m_size = {0, 0};
    QRect m_middle; // is compared with the whole
    std::vector<qint16> m_pixels, m_middlePixels; // brighter or darker than what is around them
    std::vector<int> m_squares; // their sums, of every other pixel above and to the left
};

using GrayPicture = GrayPictureOf<80>; // mostly tells photos of one scene apart
using FineGrayPicture = GrayPictureOf<160>; // also small parts, and pages of one text
