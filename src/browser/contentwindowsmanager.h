#pragma once

#include "catalog/items/itemref.h"
#include "controls/commands/itemcommands.h"

#include <QPointer>

class QMenuBar;
class VXContentWindowController;

// Opens separate windows, at most one for each root. Windows that are open when the program quits reopen at
// the next start.
class VXContentWindowsManager : public QObject {
public:
    // `calls` are what commands in those windows can ask the main window to do.
    explicit VXContentWindowsManager(ItemWindowCalls calls);
    ~VXContentWindowsManager() override;

    // Creates a menu bar for each window; if empty, windows have none.
    std::function<QMenuBar *()> makeMenuBar;

    void openOrShowContentWindowForItem(const ItemRef &item);
    void reloadOpenWindows(); // call this once, when the database has loaded

private:
    QList<VXContentWindowController *> openWindows();
    void appWillQuit();

    const ItemWindowCalls m_calls;
    QList<QPointer<VXContentWindowController>> m_windows; // includes windows that are closing
    bool m_wasReloaded = false;
};
