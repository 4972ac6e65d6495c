/*
 * Builds the panel with which people control the viewer. The constructor creates the controls,
 * puts them in one row, and sets the information text in a second row below. No signal is
 * connected here; the public pointers are const, so whoever uses the panel finds the same controls
 * for its whole life.
 */
#include "browser/viewer/cockpit.h"

#include "browser/viewer/viewer.texts.h"
#include "controls/displays/displays.texts.h"
#include "controls/editors/starrating.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"

#include <QBoxLayout>

ViewerCockpit::ViewerCockpit(QWidget *parent)
    : TavColorRoundView(parent)
    , previous(new KVColorButton("ToolbarButtonArrowLeft", Text::ViewPreviousItem()))
    , next(new KVColorButton("ToolbarButtonArrowRight", Text::ViewNextItem()))
    , rotateLeft(new KVColorButton("RotateLeft", Text::RotatePictureLeft()))
    , rotateRight(new KVColorButton("RotateRight", Text::RotatePictureRight()))
    , trash(new KVColorButton("MenuTrash", Text::TrashPicture()))
    , rating(new StarRatingControl)
    , label(new VXPopupButton({}, Text::LabelOfPicture()))
    , histogram(new KVColorButton("Levels", Text::ShowOrHideHistogram()))
    , zoomOut(new KVColorButton("Minus", Text::ZoomOut()))
    , zoomIn(new KVColorButton("ToolbarButtonPlus", Text::ZoomIn()))
    , close(new KVColorButton("clear", Text::CloseViewer()))
    , information(new ElidedLabel)
{
    constexpr int gap = 14, labelWidth = 120;
    setCanDrag(true);
    histogram->setCheckable(true);
    label->setFixedWidth(labelWidth);
    information->setAlignment(Qt::AlignCenter);

    auto *controls = new QHBoxLayout;
    controls->setSpacing(4);
    // A null pointer stands for a gap, so the four of them divide the controls into five groups.
    for (QWidget *control : std::initializer_list<QWidget *>{previous, next, nullptr, rotateLeft, rotateRight,
             trash, nullptr, rating, label, nullptr, histogram, zoomOut, zoomIn, nullptr, close}) {
        if (control)
            controls->addWidget(control);
        else
            controls->addSpacing(gap);
    }
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(12, 10, 12, 8);
    column->setSpacing(6);
    // The controls were created without a parent; adding their row to the panel's layout makes the
    // panel their parent, which also deletes them.
    column->addLayout(controls);
    column->addWidget(information);
}
