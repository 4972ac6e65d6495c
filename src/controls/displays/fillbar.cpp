#include "controls/displays/fillbar.h"

#include "controls/displays/displays.texts.h"
#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "core/text/textformats.h"

#include <QAbstractButton>
#include <QHBoxLayout>
#include <QPainter>

namespace {
constexpr int fillBarHeight = 14, fillBarRadius = 5, legendIndent = 18, legendPadding = 3;

using Statistics = const tmCatalogStatsRecord &;
struct FillKind {
    TextID title;
    QRgb color;
    int findFileKind;
    quint64 (*bytes)(Statistics);
};

const FillKind fillKinds[] = {
    {Text::Videos, 0xf8e864, FindFileKind::Movie, [](Statistics s) { return s.sizeOfVideos; }},
    {Text::Photos, 0xde53e7, FindFileKind::Photo, [](Statistics s) { return s.sizeOfPhotos; }},
    {Text::Songs, 0xf78c65, FindFileKind::Song, [](Statistics s) { return s.sizeOfSongs; }},
    {Text::OtherFiles, 0x67a7f8, FindFileKind::Document,
        [](Statistics s) { return s.sizeOfOtherFiles + s.sizeOfArchives + s.sizeOfPDFs; }},
};
}

class KVFillBarView::Legend : public QAbstractButton {
public:
    explicit Legend(const FillKind &kind)
        : kind(kind)
    {
        setText(kind.title());
        setFocusPolicy(Qt::TabFocus);
        setAttribute(Qt::WA_Hover);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }

    QSize sizeHint() const override
    {
        const QSize lines = fontMetrics().size(0, text() + '\n' + PMRStringMakeSizeString(bytes));
        return lines + QSize(legendIndent + 3 * legendPadding, 2 * legendPadding);
    }

    const FillKind &kind;
    quint64 bytes = 0;

protected:
    void paintEvent(QPaintEvent *) override
    {
        const KVAppearance &colors = KVAppearance::singleton();
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(hasFocus() ? QPen(colors.controlSelectedBackgroundColor()) : QPen(Qt::NoPen));
        if (isDown() || underMouse())
            painter.setBrush(
                isDown() ? colors.controlTrackingBackgroundColor() : colors.mouseOverBackgroundColor());
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), fillBarRadius, fillBarRadius);

        QRect line(legendIndent, legendPadding, width() - legendIndent, fontMetrics().height());
        drawLabelDot(painter, QRectF(4, line.top(), 9, line.height()), QColor(kind.color));
        const auto write = [&](const QString &words, const QColor &color) {
            painter.setPen(color);
            painter.drawText(line, 0, fontMetrics().elidedText(words, Qt::ElideMiddle, line.width()));
            line.translate(0, line.height());
        };
        write(text(), colors.textColor());
        write(PMRStringMakeSizeString(bytes), colors.secondaryTextColor());
    }
};

KVFillBarView::KVFillBarView(QWidget *parent)
    : QWidget(parent)
{
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, fillBarHeight + legendPadding, 0, 0);
    row->setSpacing(legendPadding);
    for (const FillKind &kind : fillKinds) {
        m_legends << new Legend(kind);
        row->addWidget(m_legends.last());
        connect(m_legends.last(), &QAbstractButton::clicked, this, [this, code = kind.findFileKind] {
            if (const auto find = findKind)
                find(code);
        });
    }
    row->addStretch();
}

void KVFillBarView::setCatalogValues(Statistics statistics, std::optional<quint64> sizeOfVolume)
{
    double files = double(statistics.sizeOfApps) + double(statistics.sizeOfBackup);
    for (Legend *legend : std::as_const(m_legends)) {
        legend->bytes = legend->kind.bytes(statistics);
        legend->setAccessibleDescription(PMRStringMakeSizeString(legend->bytes));
        legend->updateGeometry();
        files += double(legend->bytes);
    }
    m_total = sizeOfVolume ? double(*sizeOfVolume) : files;
    update();
}

QRect KVFillBarView::barRect() const
{
    return {0, 0, width(), fillBarHeight};
}

void KVFillBarView::paintEvent(QPaintEvent *)
{
    // The segments are a brush for the rounded shape: clipping to it would leave its corners jagged.
    QImage segments(qMax(1, width()), 1, QImage::Format_RGB32);
    segments.fill(palette().color(QPalette::Base));
    QPainter strip(&segments);
    double left = 0;
    for (const Legend *legend : std::as_const(m_legends)) {
        const double wide = qMin(width() * double(legend->bytes) / qMax(m_total, 1.0), width() - left);
        strip.fillRect(qRound(left), 0, qRound(left + wide) - qRound(left), 1, QColor(legend->kind.color));
        left += wide;
    }
    strip.end();

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(KVAppearance::singleton().buttonBorderColor());
    painter.setBrush(QBrush(segments));
    painter.drawRoundedRect(QRectF(barRect()).adjusted(0.5, 0.5, -0.5, -0.5), fillBarRadius, fillBarRadius);
}
