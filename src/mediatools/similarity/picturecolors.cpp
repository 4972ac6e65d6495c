/*
 * Finds the colors of encoded pictures and keeps them in a table shared by all threads. A lookup
 * comes first; only if it fails is the picture decoded, measured and added in packed form. The
 * mutex guards each access to the table, but not the slow work in between.
 */
#include "mediatools/similarity/picturecolors.h"

#include "mediatools/similarity/colorfinder.h"

#include <QHash>
#include <mutex>

namespace {
// Stores colors in little space, because there can be very many. The most frequent colors have 16 steps, so
// each component needs four bits.
class PackedColors {
public:
    PackedColors() = default;
    explicit PackedColors(const PictureColors &colors)
        : m_primary(colors.primary)
        , m_count(colors.mostUsed.size())
    {
        // The components are sixteenths below 1, so each fits in four bits: 0.75, 0.375 and 0.1875
        // become 12, 6 and 3. The array has room for mostColors entries, so the list must not be
        // longer.
        std::ranges::transform(colors.mostUsed, m_mostUsed.begin(), [](const RgbColor &color) {
            return quint16(
                int(color.red * steps) << 8 | int(color.green * steps) << 4 | int(color.blue * steps));
        });
    }

    PictureColors unpacked() const
    {
        PictureColors colors{m_primary, {}};
        // The remainder drops the bits of the components further left.
        const auto part = [](int bits) { return double(bits % steps) / steps; };
        for (const quint16 color : std::span(m_mostUsed).first(size_t(m_count)))
            colors.mostUsed << RgbColor{part(color >> 8), part(color >> 4), part(color)};
        return colors;
    }

private:
    static constexpr int steps = 16;

    RgbColor m_primary;
    qsizetype m_count = 0;
    std::array<quint16, PictureColors::mostColors> m_mostUsed = {};
};

std::mutex knownColorsMutex;
// The key is the length and hash of the encoded picture.
QHash<std::pair<qsizetype, size_t>, PackedColors> knownColors;
}

std::optional<PictureColors> colorsOfPicture(const QByteArray &encoded, const std::function<QImage()> &decode)
{
    constexpr qsizetype mostKnown = 500'000; // about 60 MB
    const std::pair key(encoded.size(), qHash(encoded));
    {
        const std::lock_guard lock(knownColorsMutex);
        if (const auto known = knownColors.constFind(key); known != knownColors.constEnd())
            return known->unpacked();
    }
    // The lock is released by now, so other threads can go on during the decoding. If two threads
    // measure the same picture, the second just stores equal colors again.
    const QImage picture = decode();
    // Failures aren't remembered, so the next call decodes again.
    if (picture.isNull())
        return {};
    const PictureColors colors{TavColorFinder::primaryColorInImage(picture),
        TavColorFinder::mostUsedColorsForImage(picture, PictureColors::mostColors)};
    const std::lock_guard lock(knownColorsMutex);
    // When the table is full, nothing is removed; new colors are still returned, but not kept.
    if (knownColors.size() < mostKnown)
        knownColors.insert(key, PackedColors(colors));
    return colors;
}
