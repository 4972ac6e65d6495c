/*
 * Sets a default window icon, then gives a plug-in a tile object that turns its picture into the
 * icon of the windows.
 */
#include "app/shell/windowicon.h"

#include "controls/look/tintedicon.h"
#include "core/desktop/docktile.h"
#include "core/files/bundledfile.h"

#include <QApplication>
#include <QPluginLoader>

namespace {
class TileOfWindows : public DockTile {
public:
    void setContentView(const QIcon &picture) override { m_picture = picture; }
    void display() override { QApplication::setWindowIcon(m_picture); }

private:
    QIcon m_picture = tintedIcon("tavrolind-open");
};
}

void setUpWindowIcon()
{
    TileOfWindows tile;
    tile.display();
    QPluginLoader orbinade(bundledFilePath("orbinade.so"));
    // If the plug-in can't be loaded, instance() returns null, the cast passes that on, and the
    // default icon set above stays.
    if (auto *plugin = qobject_cast<DockTilePlugIn *>(orbinade.instance()))
        plugin->setDockTile(&tile);
}
