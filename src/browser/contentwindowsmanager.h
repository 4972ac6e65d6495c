#pragma once

#include "catalog/items/itemref.h"
#include "controls/commands/itemcommands.h"

#include <QPointer>

class QMenuBar;
class VXContentWindowController;

// Opens windows beside the main one, at most one for each root. Those that are open when the program quits
// come back at the next start.
class VXContentWindowsManager : public QObject {
public:
    // What commands in those windows ask of the main window.
    explicit VXContentWindowsManager(ItemWindowCalls calls);
    ~VXContentWindowsManager() override;

    std::function<QMenuBar *()> makeMenuBar; // for each window; none while it is empty

    void openOrShowContentWindowForItem(const ItemRef &item);
    void reloadOpenWindows(); // once in a run, when the database has loaded

private:
    QList<VXContentWindowController *> openWindows();
    void appWillQuit();

    const ItemWindowCalls m_calls;
    QList<QPointer<VXContentWindowController>> m_windows; // also those that are being closed
    bool m_wasReloaded = false;
};
