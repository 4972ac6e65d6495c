#pragma once

#include <QIcon>
#include <QtPlugin>

// The program's tile in the dock. Docks on this system load no plug-ins, so it stands for the icon of the
// program's windows, which docks and task bars show while the program runs.
class DockTile {
public:
    virtual ~DockTile() = default;
    virtual void setContentView(const QIcon &picture) = 0;
    virtual void display() = 0; // setContentView() takes effect only here
};

class DockTilePlugIn {
public:
    virtual ~DockTilePlugIn() = default;
    virtual void setDockTile(DockTile *tile) = 0; // null when the program leaves the dock
};

Q_DECLARE_INTERFACE(DockTilePlugIn, "de.kestrovel.tavrolind.docktile/1")
