/*
 * Builds the rows of both bars and adapts them to their width on each resize. The toolbar notes
 * for each added control the width it needs and whether it needs a selection; the first decides if
 * it is visible, the second if it is enabled. The status bar decides in one method what is
 * visible, since its slider depends on both the width and the view.
 */
#include "browser/itemwindow/windowbars.h"

#include "browser/itemwindow/itemwindow.texts.h"
#include "controls/iconview/cellsizeslider.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "controls/widgets/segmentedcontrol.h"

#include <QBoxLayout>

// A toolbar 590 wide shows the commands and Quick Look but hides the viewer button.
static constexpr int widthForCommands = 480, widthForQuickLook = 560, widthForViewer = 600;
static constexpr int widthForItemCount = 700, widthForCellSize = 780;

WindowToolbar::WindowToolbar()
    : KVColorView(&KVAppearance::windowButtonBarBackgroundColor)
    , backForward(new TavSegmentedControl(Text::History()))
    , viewStyles(new TavSegmentedControl(Text::ViewStyle()))
    , commands(new VXPopupButton("ToolbarButtonCommands", Text::CommandsForSelection()))
    , quickLook(new KVColorButton("MenuLook", Text::QuickLook()))
    , viewer(new KVColorButton("ToolbarButtonLightTable", Text::ShowInViewer()))
    , m_row(new QHBoxLayout(this))
{
    m_row->setContentsMargins(10, 6, 10, 7);
    m_row->setSpacing(12);
    // This stretch divides the row: add() inserts before it, and addAtEnd() appends after it.
    m_row->addStretch();
    add(backForward, 0);
    add(viewStyles, 0);
    add(commands, widthForCommands, Needs::Selection);
    add(quickLook, widthForQuickLook, Needs::Selection);
    add(viewer, widthForViewer, Needs::Selection);
}

void WindowToolbar::add(QWidget *control, int widthNeeded, Needs needs)
{
    if (needs == Needs::Selection)
        m_forSelection.append(control);
    // Counts the controls before the stretch. The five of the constructor take positions 0 to 4,
    // so the next one is inserted at 5.
    m_row->insertWidget(m_controlsAtStart++, control);
    m_widthsNeeded.append({control, widthNeeded});
}

void WindowToolbar::addAtEnd(QWidget *control)
{
    // The factor 1 lets this control take the free width, as the stretch before it has the factor
    // 0.
    m_row->addWidget(control, 1);
}

void WindowToolbar::setHasSelection(bool hasSelection)
{
    for (QWidget *control : m_forSelection)
        control->setEnabled(hasSelection);
}

void WindowToolbar::resizeEvent(QResizeEvent *)
{
    // Sets the visibility of each added control anew, so hiding one in another way lasts only
    // until the next resize.
    for (const auto &[control, widthNeeded] : m_widthsNeeded)
        control->setVisible(width() >= widthNeeded);
}

WindowStatusBar::WindowStatusBar()
    : KVColorView(&KVAppearance::windowButtonBarBackgroundColor)
    , itemCount(new ElidedLabel)
    , cellSize(new CellSizeSlider)
    , mapButton(new KVColorButton("ToolbarButtonMap", Text::ShowOrHideMap()))
    , inspectorButton(new KVColorButton("ToolbarButtonInfo", Text::ShowOrHideInspector()))
    , m_row(new QHBoxLayout(this))
{
    itemCount->setAlignment(Qt::AlignCenter);
    itemCount->setForegroundRole(QPalette::PlaceholderText);
    cellSize->setAccessibleName(Text::IconSize());
    cellSize->setToolTip(cellSize->accessibleName());
    cellSize->setFocusPolicy(Qt::TabFocus);
    cellSize->setFixedWidth(140);
    // Otherwise the number of items would jump to the side.
    QSizePolicy keepsItsPlace = cellSize->sizePolicy();
    keepsItsPlace.setRetainSizeWhenHidden(true);
    cellSize->setSizePolicy(keepsItsPlace);
    mapButton->setCheckable(true);
    inspectorButton->setCheckable(true);

    m_row->setContentsMargins(8, 3, 8, 3);
    m_row->setSpacing(4);
    m_row->addWidget(itemCount, 1);
    // Keeps the controls after it on the right when the number of items is hidden and no longer
    // fills the row.
    m_row->addStretch();
    m_row->addWidget(cellSize);
    m_row->addSpacing(10);
    m_row->addWidget(mapButton);
    m_row->addWidget(inspectorButton);
}

void WindowStatusBar::addAtStart(QWidget *control)
{
    // Puts the control before the number of items but after those added earlier.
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
    // Both conditions must hold: at a width of 750 the number of items is visible, but the slider
    // is hidden even if it is offered.
    cellSize->setVisible(m_offersCellSize && width() >= widthForCellSize);
}
