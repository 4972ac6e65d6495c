#pragma once

#include "controls/maps/maptilelayer.h"
#include "controls/maps/tilestore.h"
#include "core/web/webrequest.h"

#include <QDeadlineTimer>
#include <QNetworkAccessManager>
#include <QThreadPool>

// The tiles of a map service. To follow the services' rules, it requests only visible tiles, few at a time,
// and none that are in the cache and haven't expired. After a failure it waits a while before it asks again.
class WebTileLayer : public MapTileLayer {
    Q_OBJECT

public:
    WebTileLayer();
    ~WebTileLayer() override;

    // The address contains {z}, {x} and {y}. For a dark look, light and dark are swapped in the tiles, but
    // hues stay the same.
    void setService(const QString &address, bool isDark);
    bool isOn() const { return !m_address.isEmpty(); }
    void setAsking(bool isAsking); // turn this off while the map is hidden or zooming

protected:
    void want(const QList<MapTile> &missing) override;

private:
    QString addressOf(const MapTile &tile) const;
    void look(const MapTile &tile);
    void askForNext();
    void ask(const MapTile &tile, const StoredTile &known);
    void take(const MapTile &tile, StoredTile known, const WebAnswer &answer);
    void pause();
    void forget();

    QNetworkAccessManager m_network; // keeps connections open
    QThreadPool m_threads; // reads and decodes tiles
    QString m_address;
    bool m_isDark = false;
    QSet<MapTile> m_looking, m_refused;
    // Tiles to request; the picture in StoredTile is left empty.
    QList<std::pair<MapTile, StoredTile>> m_waiting;
    QHash<MapTile, QObject *> m_asked; // deleting the object cancels the request
    QDeadlineTimer m_pause{0};
    // Increased with each new address, so that late answers for the previous one are dropped.
    int m_service = 0;
    bool m_isAsking = true, m_isFailing = false;
};
