/*
 * Counts the red, green and blue values of a picture and draws them as three overlapping charts.
 * showPicture() empties the chart, has the picture counted in a job, and stores the result when it
 * is done; paintEvent() then turns the counts into bars with barHeight().
 */
#include "browser/viewer/histogram.h"

#include "browser/viewer/viewer.texts.h"

#include <QPainter>

static constexpr int chartHeight = 100, chartMargin = 10;

Histogram Histogram::of(const QImage &image)
{
    // This format has one QRgb for each pixel, which is what makes the cast of the scan line
    // valid.
    const QImage plain = image.convertToFormat(QImage::Format_RGB32);
    Histogram result;
    result.pixels = qint64(plain.width()) * plain.height();
    for (int y = 0; y < plain.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(plain.constScanLine(y));
        for (int x = 0; x < plain.width(); ++x) {
            ++result.red[size_t(qRed(line[x]))];
            ++result.green[size_t(qGreen(line[x]))];
            ++result.blue[size_t(qBlue(line[x]))];
        }
    }
    return result;
}

// Of 1,000,000 pixels, 20,000 with the same value give 25 * 0.02 = 0.5, a bar of 50; from 40,000
// on it stays at 100. Without pixels it is 0, which avoids a division by zero.
int Histogram::barHeight(const Bins &channel, int value) const
{
    constexpr double scale = 25; // the bar is full if 1/25 of the pixels have the same brightness
    return pixels ? int(std::min(1.0, scale * channel[size_t(value)] / double(pixels)) * chartHeight) : 0;
}

HistogramView::HistogramView(QWidget *parent)
    : TavColorRoundView(parent)
{
    setCanDrag(true);
    setBgColor(QColor::fromRgbF(0.1f, 0.1f, 0.1f, 0.9f));
    resize(int(m_histogram.red.size()) + 2 * chartMargin, chartHeight + 2 * chartMargin);
    setToolTip(Text::Histogram());
    setAccessibleName(toolTip());
}

void HistogramView::showPicture(const QImage &image)
{
    m_histogram = {};
    update();
    if (image.isNull())
        return m_counting.stop();
    m_counting.start([this, image](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        if (!isWanted())
            return {};
        // The capture is initialized while the job runs, so the counting happens there and the
        // returned function only stores and repaints.
        return [this, counted = Histogram::of(image)] {
            m_histogram = counted;
            update();
        };
    });
}

void HistogramView::paintEvent(QPaintEvent *event)
{
    TavColorRoundView::paintEvent(event);
    QPainter painter(this);
    painter.setCompositionMode(QPainter::CompositionMode_Plus); // where all three colors overlap, it is white
    const int ground = height() - chartMargin;
    const std::pair<const Histogram::Bins &, QColor> channels[] = {{m_histogram.red, QColor(200, 0, 0)},
        {m_histogram.green, QColor(0, 200, 0)}, {m_histogram.blue, QColor(0, 0, 200)}};
    for (const auto &[channel, color] : channels) {
        for (int value = 0; value < int(channel.size()); ++value) {
            const int height = m_histogram.barHeight(channel, value);
            painter.fillRect(chartMargin + value, ground - height, 1, height, color);
        }
    }
}
