#pragma once

#include "controls/maps/maptilelayer.h"
#include "controls/maps/tilestore.h"
#include "core/web/webrequest.h"

#include <QDeadlineTimer>
#include <QNetworkAccessManager>
#include <QThreadPool>

// The tiles of a map service, by the rules of those who run one: it is asked only for what is in sight, for
// few tiles at once, and not for what lies in the cache until that has expired. After a failure it is left
// alone for a while.
class WebTileLayer : public MapTileLayer {
    Q_OBJECT

public:
    WebTileLayer();
    ~WebTileLayer() override;

    // With {z}, {x} and {y}. For a dark look the tiles change light for dark, and keep their hues.
    void setService(const QString &address, bool isDark);
    bool isOn() const { return !m_address.isEmpty(); }
    void setAsking(bool isAsking); // not while the map is hidden or zooming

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

    QNetworkAccessManager m_network; // keeps the connections
    QThreadPool m_threads; // for reading and decoding
    QString m_address;
    bool m_isDark = false;
    QSet<MapTile> m_looking, m_refused;
    QList<std::pair<MapTile, StoredTile>> m_waiting; // to be asked for; the picture is left out
    QHash<MapTile, QObject *> m_asked; // deleting the context ends the request
    QDeadlineTimer m_pause{0};
    int m_service = 0; // answers for an earlier address are dropped
    bool m_isAsking = true, m_isFailing = false;
};
