#pragma once

#include "controls/look/colorview.h"

#include <QList>

class ElidedLabel;
class KVColorButton;
class QBoxLayout;
class CellSizeSlider;
class TavSegmentedControl;
class VXPopupButton;

// The bars above and below the panes of a window. They arrange their controls and hide some if the window is
// narrow. The window decides what the controls do.

class WindowToolbar : public KVColorView {
public:
    WindowToolbar();
    enum class Needs { Nothing, Selection };
    // Adds a control after the others. It is shown while the bar is at least this wide.
    void add(QWidget *control, int widthNeeded, Needs needs = Needs::Nothing);
    void addAtEnd(QWidget *control);
    void setHasSelection(bool hasSelection);

    TavSegmentedControl *const backForward;
    TavSegmentedControl *const viewStyles;
    VXPopupButton *const commands;
    KVColorButton *const quickLook;
    KVColorButton *const viewer;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    QBoxLayout *const m_row;
    int m_controlsAtStart = 0;
    QList<std::pair<QWidget *, int>> m_widthsNeeded;
    QWidgetList m_forSelection;
};

class WindowStatusBar : public KVColorView {
public:
    WindowStatusBar();
    void addAtStart(QWidget *control); // after those added before
    void setOffersCellSize(bool offers);

    ElidedLabel *const itemCount;
    CellSizeSlider *const cellSize;
    KVColorButton *const mapButton;
    KVColorButton *const inspectorButton;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void showWhatFits();

    QBoxLayout *const m_row;
    int m_controlsAtStart = 0;
    bool m_offersCellSize = false;
};
