#include "controls/maps/webtilelayer.h"

#include "core/base/log.h"
#include "core/base/runloop.h"

#include <QBuffer>
#include <QDateTime>
#include <QImageReader>
#include <algorithm>

static constexpr int finestOfServices = 19;

WebTileLayer::WebTileLayer()
    : MapTileLayer(finestOfServices)
{
    m_threads.setMaxThreadCount(2);
}

WebTileLayer::~WebTileLayer()
{
    qDeleteAll(m_asked);
    m_threads.clear();
    m_threads.waitForDone();
}

void WebTileLayer::setService(const QString &address, bool isDark)
{
    if (address == m_address && isDark == m_isDark)
        return;
    m_address = address;
    m_isDark = isDark;
    ++m_service;
    m_looking.clear();
    m_refused.clear();
    m_pause = QDeadlineTimer(0);
    forget();
    clear();
}

void WebTileLayer::setAsking(bool isAsking)
{
    m_isAsking = isAsking;
    if (!isAsking)
        forget();
}

void WebTileLayer::forget()
{
    m_waiting.clear();
    for (QObject *context : std::exchange(m_asked, {}))
        context->deleteLater();
}

QString WebTileLayer::addressOf(const MapTile &tile) const
{
    return QString(m_address)
        .replace("{z}", QString::number(tile.z))
        .replace("{x}", QString::number(tile.x))
        .replace("{y}", QString::number(tile.y));
}

static void darken(QImage &image)
{
    image = std::move(image).convertToFormat(QImage::Format_RGB32);
    const auto dim = [](int value) { return 24 + value * 13 / 16; }; // matches the dark built-in map
    for (int y = 0; y < image.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const int red = qRed(line[x]), green = qGreen(line[x]), blue = qBlue(line[x]);
            const int shift = 255 - std::max({red, green, blue}) - std::min({red, green, blue});
            line[x] = qRgb(dim(red + shift), dim(green + shift), dim(blue + shift));
        }
    }
}

// Accepts only formats that browsers accept for tiles, because this runs in the main program.
static QImage tileImage(const QByteArray &data)
{
    constexpr int largestSide = 1024;
    const char *format = data.startsWith("\x89PNG") ? "png" : data.startsWith("\xff\xd8") ? "jpeg" : nullptr;
    if (!format)
        return {};
    QBuffer buffer;
    buffer.setData(data);
    QImageReader reader(&buffer, format);
    reader.setAutoDetectImageFormat(false);
    const QSize size = reader.size();
    if (!size.isValid() || std::max(size.width(), size.height()) > largestSide)
        return {};
    const QImage image = reader.read();
    // In the format used for painting. Otherwise the main thread would have to convert it.
    return image.convertToFormat(
        image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
}

void WebTileLayer::want(const QList<MapTile> &missing)
{
    m_waiting.removeIf([this](const auto &waiting) { return !isInSight(waiting.first); });
    for (auto asked = m_asked.begin(); asked != m_asked.end();) {
        if (isInSight(asked.key())) {
            ++asked;
        } else {
            asked.value()->deleteLater();
            asked = m_asked.erase(asked);
        }
    }
    if (!m_isAsking || !isOn())
        return;
    for (const MapTile &tile : missing) {
        const bool waits =
            std::ranges::any_of(m_waiting, [&](const auto &waiting) { return waiting.first == tile; });
        if (!waits && !m_looking.contains(tile) && !m_asked.contains(tile) && !m_refused.contains(tile))
            look(tile);
    }
    // From the center outward. Expired tiles that are still shown come last.
    std::ranges::stable_sort(
        m_waiting, {}, [&](const auto &waiting) { return size_t(missing.indexOf(waiting.first)); });
    askForNext();
}

void WebTileLayer::look(const MapTile &tile)
{
    m_looking.insert(tile);
    m_threads.start([this, tile, address = addressOf(tile), service = m_service, isDark = m_isDark] {
        StoredTile stored = StoredTile::read(address).value_or(StoredTile());
        QImage image = tileImage(std::exchange(stored.picture, {}));
        if (image.isNull())
            stored = {};
        else if (isDark)
            darken(image);
        QMetaObject::invokeMethod(this, [=, this] {
            if (service != m_service)
                return;
            m_looking.remove(tile);
            if (!image.isNull())
                add(tile, image);
            if (stored.expires <= QDateTime::currentSecsSinceEpoch() && m_isAsking && isInSight(tile)) {
                m_waiting.append({tile, stored});
                askForNext();
            }
        });
    });
}

void WebTileLayer::askForNext()
{
    constexpr int mostAtOnce = 4;
    while (m_pause.hasExpired() && m_asked.size() < mostAtOnce && !m_waiting.isEmpty()) {
        const auto [tile, known] = m_waiting.takeFirst();
        ask(tile, known);
    }
}

void WebTileLayer::ask(const MapTile &tile, const StoredTile &known)
{
    WebRequest request{QUrl(addressOf(tile))};
    request.network = &m_network;
    if (!known.entityTag.isEmpty())
        request.headers.append({"If-None-Match", known.entityTag});
    if (!known.lastModified.isEmpty())
        request.headers.append({"If-Modified-Since", known.lastModified});
    auto *context = new QObject(this);
    m_asked.insert(tile, context);
    askWeb(request, context, [=, this](const WebAnswer &answer) {
        if (m_asked.value(tile) != context)
            return; // the request was just canceled
        m_asked.remove(tile);
        context->deleteLater();
        take(tile, known, answer);
        askForNext();
    });
}

// Seven days, unless the service sends another time.
static qint64 expiryOf(const WebAnswer &answer)
{
    constexpr qint64 usualSeconds = 7 * 24 * 3600, mostSeconds = 365 * 24 * 3600;
    const qint64 now = QDateTime::currentSecsSinceEpoch();
    for (const QByteArray &rule : answer.headers.value("cache-control").toLower().split(',')) {
        if (rule.trimmed() == "no-cache" || rule.trimmed() == "no-store")
            return now;
        if (rule.trimmed().startsWith("max-age=")) {
            const qint64 seconds = rule.trimmed().mid(int(strlen("max-age="))).toLongLong();
            const qint64 spentOnTheWay = answer.headers.value("age").toLongLong();
            return now + std::clamp<qint64>(seconds, 0, mostSeconds)
                - std::clamp<qint64>(spentOnTheWay, 0, mostSeconds);
        }
    }
    const QString date = QString::fromLatin1(answer.headers.value("expires")).replace("GMT", "+0000");
    const QDateTime expires = QDateTime::fromString(date, Qt::RFC2822Date);
    return expires.isValid() ? expires.toSecsSinceEpoch() : now + usualSeconds;
}

void WebTileLayer::take(const MapTile &tile, StoredTile known, const WebAnswer &answer)
{
    constexpr int notModified = 304, notFound = 404;
    if (answer.status == notFound) {
        m_refused.insert(tile); // some services don't have every zoom level everywhere
        return;
    }
    const bool isUnchanged = answer.status == notModified;
    if (!isUnchanged && !answer.isGood()) {
        // Log this only once, since without a network it would fail all day.
        if (!std::exchange(m_isFailing, true))
            TavLog("the map service does not answer: " + answer.error);
        pause();
        return;
    }
    m_isFailing = false;
    known.expires = expiryOf(answer);
    if (!isUnchanged) {
        known.entityTag = answer.headers.value("etag");
        known.lastModified = answer.headers.value("last-modified");
    }
    m_looking.insert(tile);
    m_threads.start([=, this, address = addressOf(tile), service = m_service, isDark = m_isDark]() mutable {
        if (isUnchanged)
            known.picture = StoredTile::read(address).value_or(StoredTile()).picture;
        else
            known.picture = answer.body;
        QImage image = tileImage(known.picture);
        if (!image.isNull())
            known.write(address);
        if (!image.isNull() && isDark)
            darken(image);
        QMetaObject::invokeMethod(this, [=, this] {
            if (service != m_service)
                return;
            m_looking.remove(tile);
            if (image.isNull())
                pause();
            else if (!isUnchanged)
                add(tile, image);
        });
    });
}

void WebTileLayer::pause()
{
    constexpr std::chrono::seconds length(30);
    m_pause = QDeadlineTimer(length);
    forget();
    RunLoop::after(
        length.count() + 0.1, this, [this] { Q_EMIT changed(); }, RunLoop::During::Always);
}
