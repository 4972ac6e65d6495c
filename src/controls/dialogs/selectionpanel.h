#pragma once

#include "catalog/items/itemref.h"
#include "controls/dialogs/toolwindow.h"

// A small window about what is selected in the window in front, before which it stays.
class SelectionPanel : public ToolWindow {
protected:
    // The selection is shown once it has stayed the same for so many seconds.
    explicit SelectionPanel(Keys keys, double rest = 0);

    virtual void showSelection(const ItemList &items) = 0;
    void showSelectionLater();
    void keepWhatIsShown() { ++m_newest; } // until something else is selected

    void showEvent(QShowEvent *event) override;

private:
    void stayInFront();

    const double m_rest;
    quint64 m_newest = 0;
};
