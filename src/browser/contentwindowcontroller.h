#pragma once

#include "browser/itemwindow/itemwindowcontroller.h"

// A window of its own for one catalogue, catalogue folder, folder or album. Unlike the main window it has
// neither library nor finds, and it closes when its root is deleted or the database loads again.
class VXContentWindowController : public ItemWindowController {
public:
    // The calls are those that go to the main window.
    VXContentWindowController(const ItemRef &root, ItemWindowCalls calls);

    QString displayFilterSaveName() const override { return "contentWinDFSettings"; }
    void contentViewItemsDoubleClicked(const ItemList &items) override;
    void saveWindowMetrics() const;

protected:
    void showHeading() override; // in the title bar
    bool takesViewSettingsOfNewRoot() const override { return !rootItem(); } // later ones are shown alike
    bool leavesColumnsForLastFolder() const override { return false; }
    void dropRoot() override;

    void closeEvent(QCloseEvent *event) override;

private:
    // Without a library people cannot select the root, so it is exported while nothing is selected.
    ItemList selectionForExport() const;
    void offerExport();
};
