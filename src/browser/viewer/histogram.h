#pragma once

#include "controls/displays/roundview.h"
#include "core/base/latestjob.h"

#include <QImage>
#include <array>

// Counts how often each brightness occurs in a picture.
struct Histogram {
    using Bins = std::array<quint32, 256>;

    static Histogram of(const QImage &image);
    int barHeight(const Bins &channel, int value) const; // 0 to 100

    Bins red{}, green{}, blue{};
    qint64 pixels = 0;
};

// Shows a histogram in a panel that people can move around in the view.
class HistogramView : public TavColorRoundView {
public:
    explicit HistogramView(QWidget *parent);
    void showPicture(const QImage &image); // counted on another thread; null shows an empty chart

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    Histogram m_histogram;
    LatestJob m_counting;
};
