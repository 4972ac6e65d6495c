#pragma once

#include "catalog/contents/statistics.h"
#include "search/query/findcodes.h"

#include <QColor>
#include <QFont>
#include <QList>
#include <QRect>
#include <optional>

class QPainter;

// Shows how a catalog's space is divided among videos, photos, songs and other files, as a bar with a legend
// below it. It is made for painted rows, so it isn't a widget.
class KVFillBarView {
public:
    // The catalog of a folder has no volume size, so its files fill the whole bar.
    KVFillBarView(const QRect &area, const QFont &font, const tmCatalogStatsRecord &statistics,
        std::optional<quint64> sizeOfVolume);

    QRect barRect() const;
    std::optional<qint16> findKindAt(const QPoint &point) const; // the FindFileKind of the legend entry there
    void paint(QPainter &painter, const QColor &ground, const QColor &text) const;

private:
    struct Part {
        QString title;
        QColor color;
        qint16 findFileKind;
        quint64 bytes;
        QString text = {};
        QRect legend = {}; // empty if there is no room for it
    };

    void layOutLegend();

    const QRect m_area;
    const QFont m_font;
    QList<Part> m_parts;
    double m_total = 0;
};
