/*
 * Lays out one picture that shows a video as a grid of frames between a header and an optional
 * footer. The text blocks are measured first, because their heights decide how tall the image is
 * and where the first row starts. After that, the header, the frames in reading order and the
 * footer are painted on the same QPainter. Each helper sets the pen and brush it needs, since the
 * previous one leaves its own behind. Sizes are in pixels of the finished sheet, whose width is
 * fixed while its height follows from the video's shape.
 */
#include "export/sheets/moviesheet.h"

#include "core/base/userlocale.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "core/text/textformats.h"
#include "export/sheets/sheets.texts.h"
#include "metadata/client/moviegenerators.h"

#include <QFileInfo>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

namespace {
constexpr int sheetWidth = 1024, gap = 25, margin = 18;
// 1024 - 2 * 18 = 988 pixels, the width at which lines are shortened.
constexpr int textWidth = sheetWidth - 2 * margin;

QFont fontOfSize(const char *family, int pixels)
{
    QFont font(family);
    // A size in pixels keeps the layout independent of the screen's resolution, which a size in
    // points would not.
    font.setPixelSize(pixels);
    return font;
}

// Lines of text, each shortened in the middle if it's too long.
class SheetText {
public:
    explicit SheetText(const QColor &color)
        : m_color(color)
    {
    }

    void add(const QString &text, int fontSize, Qt::Alignment side)
    {
        // An empty text still gives one empty line, so a sheet without a title keeps the height of
        // that line at the top.
        for (const QString &line : text.split('\n'))
            m_lines.push_back({line, fontOfSize("Palatino", fontSize), side});
    }

    // Must add up the same line spacings as draw(), because the caller reserves room with this
    // value before anything is painted.
    double height() const
    {
        double height = 0;
        for (const Line &line : m_lines)
            height += QFontMetricsF(line.font).lineSpacing();
        return height;
    }

    void draw(QPainter &painter, double top) const
    {
        painter.setPen(m_color);
        for (const Line &line : m_lines) {
            const QFontMetricsF metrics(line.font);
            const QRectF place(margin, top, textWidth, metrics.lineSpacing());
            painter.setFont(line.font);
            // `side` only gives the horizontal alignment; each line is centered vertically in its
            // own strip.
            painter.drawText(place, int(line.side | Qt::AlignVCenter) | Qt::TextSingleLine,
                metrics.elidedText(line.text, Qt::ElideMiddle, textWidth));
            top += place.height();
        }
    }

private:
    struct Line {
        QString text;
        QFont font;
        Qt::Alignment side;
    };
    const QColor m_color;
    std::vector<Line> m_lines;
};

QString movieAttributesForDisplay(const TavMovieThumbnailGeneratorProtocol &movie, const QString &path)
{
    const QLocale locale = userLocale();
    const QSize size = movie.movieSize();
    QStringList details = {locale.toString(size.width()) + " x " + locale.toString(size.height()) + " px"};
    // A size of 0, which may also mean that the size is unknown, is left out.
    if (const quint64 bytes = feGetFileSize(path))
        details << PMRStringMakeSizeString(bytes);
    details << movieTimeText(movie.movieDurationinSeconds()) << movie.videoCodecString();
    if (movie.fps() > 0)
        details << QString::asprintf("%.2f fps", movie.fps());
    details << movie.audioCodecString() << movie.numAudioChannelsString();
    if (const QString timecode = movie.timecodeString(); !timecode.isEmpty())
        details << "SMTPE: " + timecode;
    // Values that the video doesn't have are empty strings here. Without this step, they would
    // leave double gaps in the joined line.
    details.removeAll(QString());
    return details.join(QString(6, ' '));
}

SheetText headerOf(
    const TavMovieThumbnailGeneratorProtocol &movie, const QString &path, const MovieSheetLook &look)
{
    constexpr int titleSize = 17, detailsSize = 11, creditSize = 7;
    SheetText header(look.textColor);
    header.add(look.title == MovieSheetLook::FullPath ? path
            : look.title == MovieSheetLook::FileName  ? QFileInfo(path).fileName()
                                                      : QString(),
        titleSize, look.textSide);
    // The line break in front adds an empty line in the small details font, which separates the
    // details from the title.
    if (look.showsDetails)
        header.add('\n' + movieAttributesForDisplay(movie, path), detailsSize, look.textSide);
    header.add(Text::SheetCredit(Text::ProgramName()), creditSize, Qt::AlignRight);
    return header;
}

// A soft light gray shadow below the frame and to its right.
void drawShadow(QPainter &painter, const QRectF &frame)
{
    constexpr int offset = 3, blur = 5;
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 16));
    // Eight translucent rectangles lie on top of each other, from 2 pixels smaller than the frame
    // to 5 pixels larger. Where all overlap, the black adds up to about 40%; towards the edge
    // fewer overlap, so the shadow fades out.
    for (int spread = -blur / 2; spread <= blur; ++spread) {
        painter.drawRoundedRect(
            frame.translated(offset, offset).adjusted(-spread, -spread, spread, spread), blur, blur);
    }
}

// White with a dark outline, so that the time is readable on any picture.
void drawTime(QPainter &painter, const QRectF &frame, double seconds, Qt::Alignment side)
{
    constexpr int fontSize = 18, below = 5, beside = 8;
    constexpr double opacity = 0.75, outlineOfSize = 0.05;
    QFont font = fontOfSize("Arial", fontSize);
    font.setBold(true);
    const QFontMetricsF metrics(font);
    const QString time = movieTimeText(seconds);
    const double room = frame.width() - metrics.horizontalAdvance(time);
    // Distance from the frame's left edge. Any side other than left or right centers the time.
    const double left = side == Qt::AlignLeft ? beside : side == Qt::AlignRight ? room - beside : room / 2;
    QPainterPath letters;
    // addText() expects the baseline, so the descent is subtracted to keep the lowest parts of the
    // letters 5 pixels above the frame's bottom. A path is used because drawText() can't outline
    // letters.
    letters.addText(frame.left() + left, frame.bottom() - below - metrics.descent(), font, time);
    painter.setPen(QPen(QColor::fromRgbF(0, 0, 0, opacity), fontSize * outlineOfSize));
    painter.setBrush(QColor::fromRgbF(1, 1, 1, opacity));
    painter.drawPath(letters);
}

void drawFrame(QPainter &painter, const QRectF &place, const QImage &frame, const MovieSheetLook &look)
{
    constexpr double borderWidth = 0.3, borderOpacity = 0.75;
    // The shadow has to come first, so that the picture covers its middle and only the rim stays
    // visible.
    if (look.hasShadows)
        drawShadow(painter, place);
    painter.drawImage(place, frame);
    if (look.hasBorders) {
        painter.setPen(QPen(QColor::fromRgbF(0, 0, 0, borderOpacity), borderWidth));
        // Without this, drawRect() would fill the whole frame with the brush that drawShadow() or
        // drawTime() left on the painter.
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(place);
    }
}
}

QImage contactSheetImage(TavMovieThumbnailGeneratorProtocol &movie, const QString &path,
    const MovieSheetLook &look, const std::function<bool(int)> &goesOn)
{
    constexpr int widthOfFrames = 1013, spaceBelowText = 10, spaceAboveText = 8, footerSize = 16;
    const QSize size = movie.movieSize();
    const double duration = movie.movieDurationinSeconds();
    // The width is a divisor below, and without a duration there are no times to pick frames from.
    if (size.isEmpty() || duration <= 0)
        return {};
    const int frames = look.rows * look.columns;
    // Rounded down to whole pixels. With 3 columns, (1013 - 75) / 3 gives 312, so the columns
    // start at 18, 355 and 692 and the last one ends at 1004. `columns` must not be 0.
    const int width = (widthOfFrames - gap * look.columns) / look.columns;
    const double height = double(size.height()) * width / size.width();
    // One gap above each row and one below the last. A 1920 x 1080 video in 5 rows has frames
    // 175.5 pixels high, so the grid takes 5 * 200.5 + 25 = 1027.5 pixels.
    const double gridHeight = look.rows * (height + gap) + gap;

    const SheetText header = headerOf(movie, path, look);
    SheetText footer(look.textColor);
    if (!look.footer.isEmpty())
        footer.add(look.footer, footerSize, look.textSide);
    const int headerHeight = int(header.height() + spaceBelowText);
    const int footerHeight = look.footer.isEmpty() ? 0 : int(footer.height() + spaceBelowText);

    constexpr double highestJpeg = 65'500; // a video only a few pixels wide would need gigabytes
    const double sheetHeight = std::ceil(headerHeight + gridHeight + footerHeight);
    // For example, a video of 2 x 1000 pixels in 3 columns would get frames 156,000 pixels high.
    // The limit applies to every format, as the format isn't known here.
    if (sheetHeight > highestJpeg)
        return {};
    QImage sheet(sheetWidth, int(sheetHeight), QImage::Format_RGB32);
    if (sheet.isNull())
        return {};
    sheet.fill(look.background);
    QPainter painter(&sheet);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    header.draw(painter, spaceAboveText);
    for (int number = 0; number < frames; ++number) {
        if (!goesOn(number))
            return {};
        // The middle of each of the equal parts, which avoids the very first and last moments.
        // With 15 frames of a video of 150 seconds, these are 5, 15, 25 and so on up to 145
        // seconds.
        const double seconds = (number + 0.5) * duration / frames;
        const QImage frame = movie.movieThumbnailAtSeconds(seconds, QSize(width, int(std::ceil(height))));
        if (frame.isNull())
            return {};
        const int row = number / look.columns, column = number % look.columns;
        const QRectF place(
            margin + column * (width + gap), headerHeight + gap + row * (height + gap), width, height);
        drawFrame(painter, place, frame, look);
        if (look.showsTimes)
            drawTime(painter, place, seconds, look.timeSide);
    }
    // Starts 8 pixels inside the gap below the last row, which leaves about 18 pixels under the
    // text. Without a footer, there are no lines and nothing is drawn.
    footer.draw(painter, sheet.height() - footerHeight - spaceAboveText);
    // Stop painting before the image is handed to the caller, because the painter still refers to
    // it.
    painter.end();
    return sheet;
}
