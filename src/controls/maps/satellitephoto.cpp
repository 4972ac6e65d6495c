#include "controls/maps/satellitephoto.h"

#include <algorithm>
#include <cmath>

static QRgb mixed(QRgb one, QRgb other, int of256)
{
    const auto mix = [=](int a, int b) { return a + (b - a) * of256 / 256; };
    return qRgb(mix(qRed(one), qRed(other)), mix(qGreen(one), qGreen(other)), mix(qBlue(one), qBlue(other)));
}

void paintSatellitePhoto(QImage &picture, const MapTile &tile, QImage photo)
{
    const int side = picture.width();
    const double world = std::ldexp(side, tile.z);
    if (world < photo.width())
        photo = photo.scaledToWidth(int(world), Qt::SmoothTransformation);
    struct Place {
        int first = 0, second = 0, of256 = 0; // neighboring pixels, and the weight of the second one
    };
    const auto placeOf = [](double at) {
        const double before = std::floor(at);
        return Place{int(before), int(before) + 1, int((at - before) * 256)};
    };
    std::vector<Place> columns(side);
    for (int x = 0; x < side; ++x) {
        Place &column = columns[x] = placeOf((double(tile.x) * side + x + 0.5) / world * photo.width() - 0.5);
        column.first = (column.first + photo.width()) % photo.width();
        column.second %= photo.width();
    }
    for (int y = 0; y < side; ++y) {
        const double latitude = positionAt({0, (double(tile.y) * side + y + 0.5) / world}).latitude;
        const Place row = placeOf((90 - latitude) / 180 * photo.height() - 0.5);
        const auto *upper = reinterpret_cast<const QRgb *>(photo.constScanLine(std::max(row.first, 0)));
        const auto *lower =
            reinterpret_cast<const QRgb *>(photo.constScanLine(std::min(row.second, photo.height() - 1)));
        auto *line = reinterpret_cast<QRgb *>(picture.scanLine(y));
        for (int x = 0; x < side; ++x) {
            const Place &column = columns[x];
            line[x] = mixed(mixed(upper[column.first], upper[column.second], column.of256),
                mixed(lower[column.first], lower[column.second], column.of256), row.of256);
        }
    }
}
