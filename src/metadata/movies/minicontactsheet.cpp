/*
 * Puts four frames of a video into one picture, two by two, each labelled with its time.
 * miAVGetMiniContactSheet() chooses the times and has the Movie decode a frame for each;
 * miAVBuildMiniContactSheet() scales and paints them. A single missing frame gives up the whole
 * sheet, so a caller has to check only whether the result is null.
 */
#include "metadata/movies/minicontactsheet.h"

#include "metadata/client/moviegenerators.h"
#include "metadata/movies/movie.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

// Draws the time in the lower right corner, with an outline so that it is readable on any picture.
static void drawTimeLabel(QPainter &painter, const QRect &cell, const QString &label, int fontSize)
{
    constexpr int inset = 8;
    constexpr double opacity = 0.75, outlineOfSize = 0.05;
    QFont font("sans-serif");
    font.setBold(true);
    font.setPixelSize(std::max(1, fontSize));
    const QFontMetrics metrics(font);
    QPainterPath letters;
    // addText() takes the baseline, so the descent is subtracted to keep letters such as g inside
    // the cell.
    letters.addText(cell.x() + cell.width() - metrics.horizontalAdvance(label) - inset,
        cell.y() + cell.height() - metrics.descent(), font, label);
    painter.setPen(QPen(QColor::fromRgbF(0, 0, 0, opacity), fontSize * outlineOfSize));
    painter.setBrush(QColor::fromRgbF(1, 1, 1, opacity));
    painter.drawPath(letters);
}

QImage miAVBuildMiniContactSheet(const std::array<TimedFrame, 4> &frames)
{
    constexpr int margin = 4, fontsInSide = 16;
    // Frames that aren't null also have a width above 0, which the division below needs.
    if (std::ranges::any_of(frames, [](const TimedFrame &frame) { return frame.image.isNull(); }))
        return {};
    const QSize first = frames[0].image.size();
    const int width =
        2 * first.width() < miniContactSheetWidth ? 2 * (first.width() + margin) : miniContactSheetWidth;
    // The height follows the first frame: 1920 x 1080 gives 1024 x 576. With an extremely wide
    // frame it rounds to 0, and the image is null.
    QImage sheet(width, int(qint64(width) * first.height() / first.width()), QImage::Format_RGB32);
    if (sheet.isNull())
        return {};
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    painter.setRenderHint(QPainter::Antialiasing);
    const QSize quarter(sheet.width() / 2, sheet.height() / 2);
    for (int i = 0; i < int(frames.size()); ++i) {
        // In a sheet of 1024 x 576, frame 2 is in column 0 and row 1: its quarter begins at 0,
        // 288, and the margins leave 504 x 280 at 4, 292.
        const QRect cell = QRect({i % 2 * quarter.width(), i / 2 * quarter.height()}, quarter)
                               .adjusted(margin, margin, -margin, -margin);
        painter.drawImage(cell.topLeft(),
            frames[i].image.scaled(cell.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        drawTimeLabel(painter, cell, movieTimeText(frames[i].seconds),
            std::min(sheet.width(), sheet.height()) / fontsInSide);
    }
    // The painter must let go of the image before it is handed to the caller.
    painter.end();
    return sheet;
}

QImage miAVGetMiniContactSheet(Movie &movie)
{
    // The steps are at least 26 percent, more than a second above the shortest duration, so the
    // four times differ even after rounding down: 60 seconds give 6, 21, 37 and 54.
    constexpr double shortest = 4, percents[] = {10, 36, 62, 90};
    const double duration = movie.container().duration();
    if (duration <= shortest)
        return {};
    std::array<TimedFrame, 4> frames;
    for (size_t i = 0; i < frames.size(); ++i) {
        frames[i].seconds = std::floor(duration * percents[i] / 100);
        frames[i].image = movie.frameAt(frames[i].seconds, miniContactSheetWidth);
    }
    return miAVBuildMiniContactSheet(frames);
}
