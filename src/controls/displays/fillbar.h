#pragma once

#include "catalog/contents/statistics.h"
#include "search/query/findcodes.h"

#include <QColor>
#include <QFont>
#include <QList>
#include <QRect>
#include <optional>

class QPainter;

// How a catalogue's space splits into videos, photos, songs and other files: a bar, and a legend below it.
// Made for rows that are painted, so it is no widget.
class KVFillBarView {
public:
    // The catalogue of a folder has no size of a volume; its files fill the bar.
    KVFillBarView(const QRect &area, const QFont &font, const tmCatalogStatsRecord &statistics,
        std::optional<quint64> sizeOfVolume);

    QRect barRect() const;
    std::optional<qint16> findKindAt(const QPoint &point) const; // FindFileKind of the legend's entry there
    void paint(QPainter &painter, const QColor &ground, const QColor &text) const;

private:
    struct Part {
        QString title;
        QColor color;
        qint16 findFileKind;
        quint64 bytes;
        QString text = {};
        QRect legend = {}; // empty when there is no room for it
    };

    void layOutLegend();

    const QRect m_area;
    const QFont m_font;
    QList<Part> m_parts;
    double m_total = 0;
};
