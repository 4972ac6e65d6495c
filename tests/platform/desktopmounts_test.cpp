/*
 * Checks how desktopVolume turns the name of a gvfs folder into a volume. Only the text of the
 * path is given, so nothing has to be mounted.
 */
#include "platform/volumes/desktopmounts.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(DesktopMounts, AreReadFromTheirFolderNames)
{
    // Escapes are decoded for the name but stay in the URL: my%20photos is shown as "my photos".
    // For dav, ssl=true selects davs, and the prefix %2Fremote%2Fdav becomes the path /remote/dav.
    const struct {
        const char *folder, *name, *fileSystem, *server, *url;
    } cases[] = {
        {"smb-share:server=nas.local,share=my%20photos,user=ann", "my photos", "smb-share", "nas.local",
            "smb://ann@nas.local/my%20photos"},
        {"sftp:host=example.com,port=2222", "example.com", "sftp", "example.com", "sftp://example.com:2222/"},
        {"dav:host=cloud.example,ssl=true,prefix=%2Fremote%2Fdav", "cloud.example", "dav", "cloud.example",
            "davs://cloud.example/remote/dav"},
        {"cdda:host=sr0", "sr0", "cddafs", "", ""},
        {"gphoto2:host=Some_Camera", "Some_Camera", "gphoto2", "", ""},
    };
    for (const auto &c : cases) {
        const Volume volume = desktopVolume(QByteArray("/run/user/1000/gvfs/") + c.folder);
        EXPECT_EQ(volume.name.toStdString(), c.name);
        EXPECT_EQ(volume.fileSystem.toStdString(), c.fileSystem) << c.folder;
        EXPECT_EQ(volume.server.toStdString(), c.server) << c.folder;
        EXPECT_EQ(volume.remountUrl.toStdString(), c.url) << c.folder;
        // An empty server in the table means that the volume is not in the network.
        EXPECT_EQ(volume.network, *c.server != 0) << c.folder;
        EXPECT_TRUE(volume.ejectable && volume.browsable && !volume.internal) << c.folder;
    }
    EXPECT_EQ(desktopVolume("/run/user/1000/gvfs/cdda:host=sr0").device.toStdString(), "/dev/sr0");
}
