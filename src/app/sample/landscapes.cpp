#include "app/sample/landscapes.h"

#include "core/base/bytes.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QRandomGenerator>
#include <cmath>

namespace {
enum class Land { Peaks, Hills, Sea };

struct Landscape {
    const char *path;
    const char *caption;
    int rating;
    Land land;
    QRgb zenith, horizon, ground;
    QPointF sun; // as fractions of width and height
    bool isUpright = false;
};

const Landscape landscapes[] = {
    {"Mountains/First light", "The ridge at sunrise", 5, Land::Peaks, 0x4a5f9e, 0xfbc490, 0x232a4d,
        {.68, .4}},
    {"Mountains/Clear day", "From the pass at noon", 3, Land::Peaks, 0x2f7fcf, 0xd5ecf7, 0x1d4257, {.2, .18}},
    {"Mountains/Full moon", "A night above the valley", 4, Land::Peaks, 0x0b1230, 0x51689a, 0x080d1e,
        {.6, .22}, true},
    {"Mountains/Evening glow", "The last sun on the way down", 0, Land::Peaks, 0x5b3a7e, 0xf59a86, 0x2a1738,
        {.3, .42}},
    {"Coast/Sunset", "The sun goes down in the bay", 5, Land::Sea, 0x6a4a8c, 0xffb061, 0x2c2a55, {.5, .52}},
    {"Coast/Calm morning", "No wind before breakfast", 3, Land::Sea, 0x62aede, 0xf6efdc, 0x16708c, {.74, .3}},
    {"Coast/Moonlight", "A path of light on the water", 0, Land::Sea, 0x0a1633, 0x3f6290, 0x07122a, {.4, .25},
        true},
    {"Spring meadows", "Green hills after the rain", 4, Land::Hills, 0x58a6e0, 0xeef5d6, 0x2c6b2f, {.8, .2}},
    {"Harvest", "Fields in late summer", 2, Land::Hills, 0x7fb0cf, 0xfce9b5, 0xa3681a, {.25, .3}},
    {"Dunes", "Sand as far as one can see", 4, Land::Hills, 0xe08a5b, 0xfde0b0, 0x8c3d22, {.6, .36}},
};

QColor mixed(const QColor &from, const QColor &to, double part)
{
    const auto between = [part](int first, int last) { return qRound(std::lerp(first, last, part)); };
    return {
        between(from.red(), to.red()), between(from.green(), to.green()), between(from.blue(), to.blue())};
}

void paintSky(QPainter &painter, const Landscape &scene, QSizeF size)
{
    QLinearGradient sky(0, 0, 0, size.height() * 0.6);
    sky.setStops({{0, scene.zenith}, {1, scene.horizon}});
    painter.fillRect(QRectF({}, size), sky);
    QRadialGradient sun(scene.sun.x() * size.width(), scene.sun.y() * size.height(), 420);
    const QColor disc(255, 250, 232);
    sun.setStops(
        {{0, disc}, {0.16, disc}, {0.17, QColor(255, 244, 214, 110)}, {1, QColor(255, 244, 214, 0)}});
    painter.fillRect(QRectF({}, size), sun);
}

// Distant ridges take on more of the horizon's color.
void paintRidges(QPainter &painter, const Landscape &scene, QSizeF size, QRandomGenerator &random)
{
    constexpr int ridges = 4;
    const bool isRugged = scene.land == Land::Peaks;
    for (int ridge = 1; ridge <= ridges; ++ridge) {
        const double level = size.height() * (0.4 + 0.11 * ridge);
        const double phase = random.bounded(2 * M_PI), waveLength = 170 + random.bounded(120.0);
        QPainterPath outline({0, size.height()});
        for (int x = 0; x <= size.width(); x += isRugged ? 50 : 10) {
            const double wave = std::sin(phase + x / waveLength);
            outline.lineTo(
                x, level + (isRugged ? 150 * (0.5 - std::abs(wave)) - random.bounded(45) : 50 * wave));
        }
        outline.lineTo(size.width(), size.height());
        painter.fillPath(outline, mixed(scene.horizon, scene.ground, double(ridge) / ridges));
    }
}

void paintSea(QPainter &painter, const Landscape &scene, QSizeF size, QRandomGenerator &random)
{
    const double horizon = size.height() * 0.6;
    QLinearGradient water(0, horizon, 0, size.height());
    water.setStops({{0, mixed(scene.horizon, scene.ground, 0.55)}, {1, scene.ground}});
    painter.fillRect(QRectF(0, horizon, size.width(), size.height()), water);
    for (double below = 6; horizon + below < size.height(); below = below * 1.1 + 8) {
        const double width = 50 + random.bounded(110 + below * 0.6);
        const double middle = scene.sun.x() * size.width() + random.bounded(60.0) - 30;
        painter.fillRect(
            QRectF(middle - width / 2, horizon + below, width, 3 + below / 60), QColor(255, 244, 214, 130));
    }
}

QImage painted(const Landscape &scene, QRandomGenerator &random)
{
    QImage picture(scene.isUpright ? QSize(1000, 1500) : QSize(1500, 1000), QImage::Format_RGB32);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    paintSky(painter, scene, picture.size());
    (scene.land == Land::Sea ? paintSea : paintRidges)(painter, scene, picture.size(), random);
    return picture;
}

QByteArray xmpSegment(const Landscape &scene)
{
    const char *const keywords[] = {"mountains", "hills", "sea"};
    const QString packet = QString(R"(<x:xmpmeta xmlns:x="adobe:ns:meta/">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/"
 xmlns:xmp="http://ns.adobe.com/xap/1.0/" xmp:Rating="%1">
<dc:description><rdf:Alt><rdf:li xml:lang="x-default">%2</rdf:li></rdf:Alt></dc:description>
<dc:subject><rdf:Bag><rdf:li>landscape</rdf:li><rdf:li>%3</rdf:li></rdf:Bag></dc:subject>
</rdf:Description></rdf:RDF></x:xmpmeta>)")
                               .arg(QString::number(scene.rating), scene.caption, keywords[int(scene.land)]);
    const QByteArray content = QByteArray("http://ns.adobe.com/xap/1.0/") + '\0' + packet.toUtf8();
    constexpr quint16 app1 = 0xFFE1;
    return ByteWriter(ByteReader::BigEndian).u16(app1).u16(quint16(content.size() + 2)).result() + content;
}

bool write(const Landscape &scene, const QString &path, QRandomGenerator &random)
{
    constexpr int quality = 90, afterJfifSegment = 20;
    QBuffer jpeg;
    if (!painted(scene, random).save(&jpeg, "jpg", quality) || !QDir().mkpath(QFileInfo(path).path()))
        return false;
    const QByteArray bytes = QByteArray(jpeg.data()).insert(afterJfifSegment, xmpSegment(scene));
    QFile file(path);
    return file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size() && file.flush();
}
}

int writeLandscapes(const QString &folder)
{
    QRandomGenerator random(1); // fixed, so every build makes the same pictures
    for (const Landscape &scene : landscapes) {
        if (!write(scene, folder + '/' + scene.path + ".jpg", random))
            return 0;
    }
    return std::size(landscapes);
}
