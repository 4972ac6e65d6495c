/*
 * Checks access to cameras with a folder that takes the place of a connected one. The fixture
 * names the folder in an environment variable, after which the usual functions find one camera,
 * open it, and list, copy and delete files in it. The second test decides whether a folder mounted
 * by the desktop belongs to a given camera, using its USB address and udev's data.
 */
#include "platform/volumes/cameras.h"

#include "platform/volumes/desktopmounts.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gmock/gmock.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {
class TestCamera : public testing::Test {
protected:
    // The variable has to be set before a test looks for cameras.
    TestCamera()
    {
        QDir(m_folder.path()).mkpath("DCIM/100");
        qputenv("TAVROLIND_CAMERA", QFile::encodeName(m_folder.path()));
    }

    QString path(const QString &inside) const { return m_folder.filePath(inside); }
    void write(const QString &inside, const QByteArray &content) const
    {
        QFile file(path(inside));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
    }

private:
    const QTemporaryDir m_folder;
};

// Reading the folder opens a descriptor too, but it is included in both counts that are compared.
// QDir::System is needed because sockets and pipes appear as links without a target, which would
// otherwise be left out.
int openFiles()
{
    return int(
        QDir("/proc/self/fd").entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot).size());
}

TEST_F(TestCamera, FilesCanBeListedCopiedAndDeleted)
{
    const QByteArray content(3 << 20, 'x');
    write("DCIM/100/IMG 1.JPG", content);
    write("DCIM/100/b.jpg", "b");
    const QList<platform::ConnectedCamera> cameras = platform::connectedCameras();
    ASSERT_EQ(cameras.size(), 1);
    std::unique_ptr<platform::CameraConnection> camera;
    ASSERT_EQ(platform::openCamera(cameras.first(), &camera), 0);
    QByteArrayList folders, files;
    EXPECT_EQ(camera->list("/", &folders, &files), 0);
    EXPECT_THAT(folders, ElementsAre("DCIM"));
    EXPECT_EQ(camera->list("/DCIM/100", &folders, &files), 0);
    EXPECT_THAT(files, UnorderedElementsAre("IMG 1.JPG", "b.jpg"));
    platform::CameraConnection::File facts;
    EXPECT_EQ(camera->describe("/DCIM/100/IMG 1.JPG", &facts), 0);
    EXPECT_EQ(facts.size, quint64(content.size()));
    EXPECT_EQ(facts.modified, QFileInfo(path("DCIM/100/IMG 1.JPG")).lastModified().toSecsSinceEpoch());

    QFile target(path("target"));
    // The target is closed here and again at the end of the loop, so a difference can only come
    // from descriptors that a download left open.
    const int before = openFiles();
    for (int i = 0; i < 20; ++i) {
        ASSERT_TRUE(target.open(QFile::ReadWrite | QFile::Truncate));
        // The callback stores the progress and returns true, which lets the download continue.
        double part = 0;
        EXPECT_EQ(camera->download(
                      "/DCIM/100/IMG 1.JPG", target.handle(), [&](double done) { return part = done, true; }),
            0);
        EXPECT_GT(part, 0);
        target.close();
        ASSERT_TRUE(target.open(QFile::ReadOnly));
        EXPECT_TRUE(target.readAll() == content);
        target.close();
    }
    EXPECT_EQ(openFiles(), before);
    ASSERT_TRUE(target.open(QFile::ReadWrite | QFile::Truncate));
    // Returning false from the callback cancels the download, which must be reported differently
    // from a failure.
    EXPECT_EQ(
        camera->download("/DCIM/100/IMG 1.JPG", target.handle(), [](double) { return false; }), ECANCELED);
    EXPECT_EQ(camera->download("/DCIM/100/none.jpg", target.handle(), [](double) { return true; }), ENOENT);

    EXPECT_EQ(camera->remove("/DCIM/100/IMG 1.JPG"), 0);
    EXPECT_FALSE(QFile::exists(path("DCIM/100/IMG 1.JPG")));
}

TEST_F(TestCamera, IsAVolumeIfTheDesktopHasOpenedIt)
{
    QDir().mkpath(path("run/udev/data"));
    // Linux numbers USB devices with major 189 and minor (bus - 1) * 128 + (device - 1). For
    // "usb:002,005" this is 128 + 4 = 132.
    write("run/udev/data/c189:132", "I:123\nE:ID_SERIAL=Canon_Inc._EOS_80D_0A1B\n");
    const platform::ConnectedCamera camera{"Canon EOS 80D", "usb:002,005"};
    // The host is either the serial name from udev or the address in brackets:
    // %5Busb%3A002%2C005%5D stands for [usb:002,005]. A matching name isn't enough, since a
    // network share may have the same one.
    const struct {
        const char *folder;
        bool isIt;
    } cases[] = {
        {"gphoto2:host=Canon_Inc._EOS_80D_0A1B", true},
        {"mtp:host=Canon_Inc._EOS_80D_0A1B", true},
        {"gphoto2:host=%5Busb%3A002%2C005%5D", true}, // the name on older desktops
        {"gphoto2:host=%5Busb%3A002%2C006%5D", false},
        {"gphoto2:host=Nikon_D90", false},
        {"smb-share:server=Canon_Inc._EOS_80D_0A1B,share=x", false},
    };
    for (const auto &c : cases) {
        const platform::Volume volume =
            platform::desktopVolume(QByteArray("/run/user/1000/gvfs/") + c.folder);
        EXPECT_EQ(platform::isCameraVolume(volume, camera, QFile::encodeName(path(""))), c.isIt) << c.folder;
    }
}
}
