#pragma once

#include "controls/displays/roundview.h"

class ElidedLabel;
class KVColorButton;
class StarRatingControl;
class VXPopupButton;

// The controls of the viewer, in a panel that people can move around in the view. The viewer connects them.
class ViewerCockpit : public TavColorRoundView {
public:
    explicit ViewerCockpit(QWidget *parent);

    KVColorButton *const previous, *const next;
    KVColorButton *const rotateLeft, *const rotateRight, *const trash;
    StarRatingControl *const rating;
    VXPopupButton *const label;
    KVColorButton *const histogram;
    KVColorButton *const zoomOut, *const zoomIn;
    KVColorButton *const close;
    ElidedLabel *const information;
};
