/*
 * Loads the built plugin orbinade.so, hands it a tile that records what is drawn, and checks two
 * pixels of the result.
 */
#include "core/desktop/docktile.h"
#include "core/files/bundledfile.h"

#include <QPluginLoader>
#include <gtest/gtest.h>

TEST(DockTile, OrbinadeDrawsItWithItsOwnPicture)
{
    struct Tile : DockTile {
        void setContentView(const QIcon &picture) override { content = picture; }
        // Only what was set before display() counts, so a plugin that forgets this call leaves the
        // shown picture empty.
        void display() override { shown = content; }
        QIcon content, shown;
    } tile;
    QPluginLoader orbinade(bundledFilePath("orbinade.so"));
    auto *plugin = qobject_cast<DockTilePlugIn *>(orbinade.instance());
    ASSERT_TRUE(plugin) << qPrintable(orbinade.errorString());
    // The plugin has to accept having no tile before it gets one.
    plugin->setDockTile(nullptr);
    plugin->setDockTile(&tile);
    const QImage picture = tile.shown.pixmap(64, 64).toImage();
    EXPECT_GT(picture.pixelColor(32, 55).blue(), 100); // the drawer in the picture
    EXPECT_EQ(picture.pixelColor(1, 1).alpha(), 0);
}
