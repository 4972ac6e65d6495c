#pragma once

#include <QByteArray>
#include <QImage>
#include <memory>
#include <tiffio.h>
#include <vector>

class QIODevice;

// Reads a TIFF picture line by line, with all values of a pixel side by side. The file may store one color
// after the other, and the picture in strips or tiles.
class TiffLines {
public:
    explicit TiffLines(QIODevice &file);

    // False if the file isn't a TIFF picture, or if it is too large.
    explicit operator bool() const { return m_isUsable; }
    QSize size() const { return QSize(int(m_width), int(m_height)); }
    quint16 channels() const { return m_channels; }
    quint16 bits() const { return m_bits; } // of each channel
    quint16 photometric() const { return numberOf<quint16>(TIFFTAG_PHOTOMETRIC); }
    quint16 sampleFormat() const { return numberOf<quint16>(TIFFTAG_SAMPLEFORMAT); }
    bool storesColorsApart() const { return m_planes > 1; }
    // Of the first channel after the colors. Other further channels are saved selections or spot colors.
    enum Opacity { None, Separate, InColors }; // InColors: the colors were multiplied with it
    Opacity opacity() const;
    QByteArray colorProfile() const;

    const quint8 *next(); // 16-bit values have the computer's byte order; null if the file is damaged

private:
    template <typename Number>
    Number numberOf(quint32 tag) const
    {
        Number value = 0;
        TIFFGetFieldDefaulted(m_tiff.get(), tag, &value);
        return value;
    }
    bool readBand();

    const std::unique_ptr<TIFF, decltype(&TIFFClose)> m_tiff;
    quint32 m_width = 0, m_height = 0, m_line = 0;
    quint16 m_channels = 0, m_bits = 0, m_planes = 1;
    quint32 m_partWidth = 0, m_partHeight = 0; // of a strip or tile
    bool m_isUsable = false;
    std::vector<quint8> m_part;
    std::vector<quint8> m_band; // the lines of a strip or of a row of tiles
};

// Whether part of the picture was never written to the disk and now consists of zeros. Decoders may take them
// for white or gray. False for uncompressed pictures, where the zeros may simply be black.
bool isCutOffTiff(QIODevice &file);

// Decodes RGB pictures with more than 8 bits per channel whose colors are stored one after the other, because
// Qt reads the first color as if it were all of them. Null for all others.
QImage decodeDeepPlanes(QIODevice &file);
