#pragma once

#include "controls/windowcontrollerprotocol.h"

#include <QMainWindow>

struct findQueryRecord;

// The one window to live in: the library at the left, the content in the middle, the inspector at the right.
// Make it before the database loads. It keeps its own size and place, saves its state on Notify::Quitting,
// fills in findServices().selection, and offers its commands through controls/commands.h.
class VXMainWindowController : public QMainWindow {
public:
    VXMainWindowController();
    ~VXMainWindowController() override;

    void showWindow(); // shows it and brings it to the front
    void enlargeWindowForScreen();

    ItemList activeSelection() const; // of the list that has the focus, or had it last
    ItemList getSelection() const; // of the item view
    ItemList selectedCatalogsAndFolders() const; // of the source list
    void displayItemAndShowParent(const ItemRef &item);
    void showItemInCatalog(const ItemRef &item);

    // `findType` is 13000 everything, 13001 photos, 13002 movies, 13003 songs, 13004 all media.
    void mainWindowSearchForString(
        const QString &text, bool canParse, bool setQuickFindField, bool useQuickFindOptions, int findType);
    void runQuery(const findQueryRecord &query);
    void runQueryString(const QString &xml);

    // For those who drive the window from outside.
    void selectSourceItemByName(const QString &name);
    void selectContentItemByName(const QString &name);
    void selectAllContent();
    void selectViewStyle(int segment); // 0 icons, 1 list
};
