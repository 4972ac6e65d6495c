#pragma once

#include "browser/itemwindow/itemwindowcontroller.h"

// A separate window for one catalog, catalog folder, folder or album. Unlike the main window it has no
// library and can't search. It closes when its root is deleted or the database is reloaded.
class VXContentWindowController : public ItemWindowController {
public:
    // `calls` are requests that go to the main window.
    VXContentWindowController(const ItemRef &root, ItemWindowCalls calls);

    QString displayFilterSaveName() const override { return "contentWinDFSettings"; }
    void contentViewItemsDoubleClicked(const ItemList &items) override;
    void saveWindowMetrics() const;

protected:
    void showHeading() override; // shows the heading in the title bar
    // Only the first root's settings are used; later roots are shown the same way.
    bool takesViewSettingsOfNewRoot() const override { return !rootItem(); }
    bool leavesColumnsForLastFolder() const override { return false; }
    void dropRoot() override;

    void closeEvent(QCloseEvent *event) override;

private:
    // People can't select the root here, since there is no library. So if nothing is selected, the root is
    // exported.
    ItemList selectionForExport() const;
    void offerExport();
};
