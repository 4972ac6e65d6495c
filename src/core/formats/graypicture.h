#pragma once

#include <QImage>
#include <vector>

// A small gray copy of a picture. It tells whether people have made one picture from another by cropping it
// or by changing its colors.
class GrayPicture {
public:
    static constexpr int longestSide = 48; // enough to tell photos of one scene and pages of one text apart

    GrayPicture() = default;
    GrayPicture(const QImage &picture, const QSize &size); // cut at the longest side

    const QSize &size() const { return m_size; }
    // How much the brightness of both goes up and down together where this one fits best into the other: 1 if
    // it does so everywhere or if one is the negative of the other, and about 0 for different pictures. 0 if
    // this one is larger.
    double likenessIn(const GrayPicture &whole) const;

private:
    static constexpr int rowLength =
        2 * longestSide; // the second half is empty, so that all rows can be read to the end

    struct Sums {
        qint64 values = 0, squares = 0;
    };
    const Sums &sumsTo(int x, int y) const { return m_sums[size_t(y * (longestSide + 1) + x)]; }
    Sums sumsOf(const QRect &part) const;

    QSize m_size = {0, 0};
    std::vector<qint16> m_pixels; // brighter or darker than the average
    std::vector<Sums> m_sums; // of all pixels above and to the left
};
