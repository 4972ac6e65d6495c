// Drags a map with as many pins as one selection can show, over the tiles of a map service and over each
// style of the built-in map, at 60 frames per second. The figures are the main thread's processor time per
// frame. Also try it with QT_SCALE_FACTOR=2.
#include "../screenless.h"
#include "../timing.h"
#include "controls/look/appearance.h"
#include "controls/maps/mapprefs.h"
#include "controls/maps/mapview.h"
#include "core/base/runloop.h"

#include <QBuffer>
#include <QDateTime>
#include <QMouseEvent>
#include <cstdio>

namespace {
constexpr int frames = 300, mostPins = 4001, pointsPerFrame = 9;
constexpr double frameSeconds = 1.0 / 60;
constexpr MapPosition middle{48, 9};
constexpr unsigned level = 6;

// Stores the tiles around the center in the cache, as after an earlier visit, so that no service is
// contacted.
void storeTiles(const QString &address, double scale)
{
    const auto drawing = BuiltInMap::read(BuiltInMap::installedFolder());
    const int z = int(level) + (scale > 1 ? 2 : 1);
    const QPointF center = worldPoint(middle) * (1 << z);
    constexpr int around = 18;
    for (int y = int(center.y()) - around; y <= int(center.y()) + around; ++y) {
        for (int x = int(center.x()) - around; x <= int(center.x()) + around; ++x) {
            StoredTile tile;
            tile.expires = QDateTime::currentSecsSinceEpoch() + 1000;
            QBuffer buffer(&tile.picture);
            drawing->tile({z, x, y}, MapLook::Light, 1).save(&buffer, "png");
            tile.write(QString(address)
                           .replace("{z}", QString::number(z))
                           .replace("{x}", QString::number(x))
                           .replace("{y}", QString::number(y)));
        }
    }
}

void measure(const char *what, TavMapView &map)
{
    map.setCenterCoordinate(middle, level, false);
    RunLoop::runFor(1.5);
    const auto mouse = [&](QEvent::Type type, const QPointF &point) {
        const bool isDown = type != QEvent::MouseButtonRelease;
        QMouseEvent event(type, point, map.mapToGlobal(point),
            type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, isDown ? Qt::LeftButton : Qt::NoButton,
            {});
        QCoreApplication::sendEvent(&map, &event);
    };
    QPointF at(3, 3); // where no pin is
    mouse(QEvent::MouseButtonPress, at);
    std::vector<double> times;
    for (int frame = 0; frame < frames; ++frame) {
        const double start = threadMilliseconds();
        at += QPointF(frame < frames / 2 ? pointsPerFrame : -pointsPerFrame, frame % 100 < 50 ? 3 : -3);
        mouse(QEvent::MouseMove, at);
        RunLoop::runFor(frameSeconds);
        times.push_back(threadMilliseconds() - start);
    }
    mouse(QEvent::MouseButtonRelease, at);
    std::ranges::sort(times);
    std::printf("  %-20s median %5.2f ms, one in a hundred above %5.2f ms, worst %5.2f ms (at most 16.7)\n",
        what, times[frames / 2], times[frames * 99 / 100], times.back());
}
}

int main(int argc, char **argv)
{
    const Screenless application(argc, argv);
    Prefs::mapTileAddress.set("");
    TavMapView map;
    map.resize(1280, 800);
    map.show();
    QList<MapPin> pins;
    for (int i = 0; i < mostPins; ++i) // spread over the visible area
        pins.append(MapPin{{middle.latitude - 2.5 + i % 61 / 12.0, middle.longitude - 6 + i / 61 / 5.5}});
    map.setPins(pins);
    std::printf("A map of 1280 by 800 points with %d pins, for each frame:\n", mostPins);
    measure("built-in, light", map);
    KVAppearance::singleton().setDarkModeAppearance();
    measure("built-in, dark", map);
    map.setSatellite(true);
    measure("satellite", map);
    map.setSatellite(false);
    const QString address = "http://127.0.0.1:9/{z}/{x}/{y}.png";
    storeTiles(address, map.devicePixelRatioF());
    Prefs::mapTileAddress.set(address);
    measure("tiles", map);
    std::fflush(stdout);
    std::_Exit(0);
}
