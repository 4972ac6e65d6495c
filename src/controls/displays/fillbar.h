#pragma once

#include "catalog/contents/statistics.h"
#include "search/query/findcodes.h"

#include <QWidget>
#include <functional>
#include <optional>

// How a catalogue's space splits into videos, photos, songs and other files, with a button for each.
class KVFillBarView : public QWidget {
public:
    explicit KVFillBarView(QWidget *parent = nullptr);

    std::function<void(int findFileKind)> findKind; // a button of the legend was pressed

    // The catalogue of a folder has no size of a volume; its files fill the bar.
    void setCatalogValues(const tmCatalogStatsRecord &statistics, std::optional<quint64> sizeOfVolume);
    QRect barRect() const;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    class Legend;

    QList<Legend *> m_legends;
    double m_total = 0;
};
