#pragma once

#include <QImage>
#include <memory>

// Makes an sRGB picture from the inks of a CMYK picture and its color profile. Gets the lines from top to
// bottom and keeps only as many pixels as scaling down smoothly needs.
class InkCanvas {
public:
    static constexpr int inks = 4;
    enum Values { ZeroIsNone, ZeroIsFull };
    InkCanvas(QByteArrayView profile, Values values, QSize size, int longestSide, bool hasOpacity = false);

    // For each pixel, one byte for each ink and perhaps one for the opacity. Overwrites the line.
    void addLine(quint8 *line);

    QImage image; // null if the profile cannot be used

private:
    const int m_step, m_channels;
    int m_lines = 0;
    std::unique_ptr<void, void (*)(void *)> m_transform;
};
