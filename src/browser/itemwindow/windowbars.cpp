#include "browser/itemwindow/windowbars.h"

#include "browser/itemwindow/cellsizeslider.h"
#include "browser/itemwindow/itemwindow.texts.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "controls/widgets/segmentedcontrol.h"

#include <QBoxLayout>

static constexpr int widthForCommands = 480, widthForItemCount = 700, widthForCellSize = 780;

WindowToolbar::WindowToolbar()
    : KVColorView(&KVAppearance::windowButtonBarBackgroundColor)
    , backForward(new TavSegmentedControl(Text::History()))
    , viewStyles(new TavSegmentedControl(Text::ViewStyle()))
    , commands(new VXPopupButton("ToolbarButtonCommands", Text::CommandsForSelection()))
    , m_row(new QHBoxLayout(this))
{
    m_row->setContentsMargins(10, 6, 10, 7);
    m_row->setSpacing(12);
    m_row->addWidget(backForward);
    m_row->addWidget(viewStyles);
    m_row->addWidget(commands);
    m_row->addStretch();
}

void WindowToolbar::addAtEnd(QWidget *control)
{
    m_row->addWidget(control, 1);
}

void WindowToolbar::resizeEvent(QResizeEvent *)
{
    commands->setVisible(width() >= widthForCommands);
}

WindowStatusBar::WindowStatusBar()
    : KVColorView(&KVAppearance::windowButtonBarBackgroundColor)
    , itemCount(new ElidedLabel)
    , cellSize(new CellSizeSlider)
    , inspectorButton(new KVColorButton("ToolbarButtonInfo", Text::ShowOrHideInspector()))
    , m_row(new QHBoxLayout(this))
{
    itemCount->setAlignment(Qt::AlignCenter);
    itemCount->setForegroundRole(QPalette::PlaceholderText);
    cellSize->setAccessibleName(Text::IconSize());
    cellSize->setToolTip(cellSize->accessibleName());
    cellSize->setFocusPolicy(Qt::TabFocus);
    cellSize->setFixedWidth(140);
    QSizePolicy keepsItsPlace = cellSize->sizePolicy(); // or the number of items would jump aside
    keepsItsPlace.setRetainSizeWhenHidden(true);
    cellSize->setSizePolicy(keepsItsPlace);
    inspectorButton->setCheckable(true);

    m_row->setContentsMargins(8, 3, 8, 3);
    m_row->setSpacing(4);
    m_row->addWidget(itemCount, 1);
    m_row->addStretch();
    m_row->addWidget(cellSize);
    m_row->addSpacing(10);
    m_row->addWidget(inspectorButton);
}

void WindowStatusBar::addAtStart(QWidget *control)
{
    m_row->insertWidget(m_controlsAtStart++, control);
}

void WindowStatusBar::setOffersCellSize(bool offers)
{
    m_offersCellSize = offers;
    showWhatFits();
}

void WindowStatusBar::resizeEvent(QResizeEvent *)
{
    showWhatFits();
}

void WindowStatusBar::showWhatFits()
{
    itemCount->setVisible(width() >= widthForItemCount);
    cellSize->setVisible(m_offersCellSize && width() >= widthForCellSize);
}
