#include "controls/widgets/segmentedcontrol.h"

#include "controls/look/appearance.h"
#include "controls/widgets/colorbutton.h"

#include <QHBoxLayout>
#include <QPainter>

TavSegmentedControl::TavSegmentedControl(const QString &name, QWidget *parent)
    : QWidget(parent)
{
    setAccessibleName(name);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(2, 2, 2, 2);
    row->setSpacing(1);
}

KVColorButton *TavSegmentedControl::addSegment(const QString &imageName, const QString &name)
{
    auto *button = new KVColorButton(imageName, name, this);
    button->setAutoExclusive(true);
    button->setFixedSize(button->sizeHint() + QSize(2, -2));
    layout()->addWidget(button);
    m_segments.append(button);
    return button;
}

void TavSegmentedControl::paintEvent(QPaintEvent *)
{
    constexpr double cornerRadius = 6.5;
    const KVAppearance &colors = KVAppearance::singleton();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(colors.buttonBorderColor());
    painter.setBrush(colors.controlBackgroundColor());
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);
}
