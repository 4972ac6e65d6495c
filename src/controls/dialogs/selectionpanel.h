#pragma once

#include "catalog/items/itemref.h"
#include "controls/dialogs/floatingpanel.h"

// A small window about the selection in the active window.
class SelectionPanel : public FloatingPanel {
public:
    bool changesItems() const override { return true; }

protected:
    // The panel updates when the selection hasn't changed for `rest` seconds.
    explicit SelectionPanel(Keys keys, double rest = 0);

    virtual void showSelection(const ItemList &items) = 0;
    void showSelectionLater();
    void keepWhatIsShown() { ++m_newest; } // keeps the contents until something else is selected

    void showEvent(QShowEvent *event) override;

private:
    const double m_rest;
    quint64 m_newest = 0;
};
