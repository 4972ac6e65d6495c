/*
 * Unmounts a volume in the way that suits its kind, then ejects the medium or turns off the drive
 * where that is possible. ejectVolume() first sorts out tables of volumes, audio discs and desktop
 * mounts, which have ways of their own. Other volumes go through the system's disk service over
 * D-Bus if it knows their device; network shares and unknown devices are unmounted directly. Once
 * a volume is unmounted, most later failures are ignored, because its data is already written.
 */
#include "platform/mounts/mountinfo.h"
#include "platform/mounts/opticaldrives.h"
#include "platform/mounts/volumetable.h"
#include "platform/system/bus.h"
#include "platform/system/childprocess.h"
#include "platform/volumes/desktopmounts.h"
#include "platform/volumes/volumes.h"

#include <QDBusArgument>
#include <QDBusObjectPath>
#include <QDir>
#include <QFile>
#include <cerrno>
#include <sys/mount.h>
#include <tuple>

namespace platform {
namespace {

constexpr int flushTimeoutMs = 30 * 60 * 1000; // a slow stick may have to write gigabytes

// The system's disk service, which can unmount and turn off drives that the user couldn't.
class DiskService {
public:
    static std::optional<DiskService> find()
    {
        const std::optional<QDBusConnection> bus = systemBus();
        // The optional stays empty without the service, and ejectVolume() then unmounts by itself.
        if (!bus || !hasService(*bus, name))
            return {};
        return DiskService(*bus);
    }

    // Null if the service doesn't know the device.
    QString blockObject(const QString &device) const
    {
        // The service takes a description of the device and returns a list of matching objects, of
        // which the first is used.
        const QVariantMap wanted = {{"path", device}};
        const QDBusMessage reply =
            call(root + "/Manager", "Manager", "ResolveDevice", {wanted, QVariantMap()});
        if (reply.type() != QDBusMessage::ReplyMessage)
            return {};
        const auto objects = qdbus_cast<QList<QDBusObjectPath>>(reply.arguments().value(0));
        return objects.isEmpty() ? QString() : objects.first().path();
    }

    int run(const QString &object, const QString &interface, const QString &method) const
    {
        const QDBusMessage reply = call(object, interface, method, {QVariantMap()});
        // The methods called through here have no result that matters, so only an error reply
        // counts.
        return reply.type() == QDBusMessage::ErrorMessage ? errnoOf(reply) : 0;
    }

    QVariant property(const QString &object, const QString &interface, const QString &property) const
    {
        QDBusMessage message =
            QDBusMessage::createMethodCall(name, object, "org.freedesktop.DBus.Properties", "Get");
        message << name + '.' + interface << property;
        const QDBusMessage reply = m_bus.call(message);
        const QVariant value = reply.arguments().value(0);
        // Get wraps its result in another variant, which has to be unpacked. After an error the
        // result is an invalid variant: toBool() makes it false, and objectProperty() an empty
        // path. A missing property therefore only skips a step.
        return reply.type() == QDBusMessage::ReplyMessage ? value.value<QDBusVariant>().variant()
                                                          : QVariant();
    }

    // Null if the property doesn't refer to an object.
    QString objectProperty(const QString &object, const QString &interface, const QString &name) const
    {
        const QString path = property(object, interface, name).value<QDBusObjectPath>().path();
        // D-Bus has no null paths, so the service returns "/" if there is no such object.
        return path == "/" ? QString() : path;
    }

private:
    explicit DiskService(const QDBusConnection &bus)
        : m_bus(bus)
    {
    }

    QDBusMessage call(const QString &object, const QString &interface, const QString &method,
        const QVariantList &arguments) const
    {
        QDBusMessage message = QDBusMessage::createMethodCall(name, object, name + '.' + interface, method);
        message.setArguments(arguments);
        // Lets the system ask for a password instead of refusing at once.
        message.setInteractiveAuthorizationAllowed(true);
        // The reply to Unmount arrives only after all data has been written, which can take far
        // longer than the default timeout of D-Bus.
        return m_bus.call(message, QDBus::Block, flushTimeoutMs);
    }

    static int errnoOf(const QDBusMessage &error)
    {
        // Keeps the last part of the name: "org.freedesktop.UDisks2.Error.DeviceBusy" becomes
        // "DeviceBusy".
        const QString kind = error.errorName().section('.', -1);
        if (kind == "DeviceBusy" || error.errorMessage().contains("busy"))
            return EBUSY;
        // Also matches longer names, such as "NotAuthorizedDismissed" when somebody closes the
        // password dialog.
        if (kind.startsWith("NotAuthorized"))
            return EPERM;
        if (kind == "NotMounted")
            return EINVAL;
        return kind == "TimedOut" || kind == "NoReply" ? ETIMEDOUT : EIO;
    }

    inline static const QString name = "org.freedesktop.UDisks2";
    inline static const QString root = "/org/freedesktop/UDisks2";
    QDBusConnection m_bus;
};

// The order matters: an encrypted device can't be locked while its file system is mounted, and a
// drive shouldn't be ejected or turned off before that.
int ejectThrough(const DiskService &disks, QString block)
{
    if (const int error = disks.run(block, "Filesystem", "Unmount"))
        return error;
    // The file system of an encrypted volume is on a virtual device, which doesn't belong to a
    // drive. The drive is found through the device underneath.
    const QString encrypted = disks.objectProperty(block, "Block", "CryptoBackingDevice");
    if (!encrypted.isEmpty()) {
        disks.run(encrypted, "Encrypted", "Lock");
        block = encrypted;
    }
    const QString drive = disks.objectProperty(block, "Block", "Drive");
    if (drive.isEmpty())
        return 0;
    if (disks.property(drive, "Drive", "Ejectable").toBool()) {
        const int error = disks.run(drive, "Drive", "Eject");
        return error == EBUSY ? 0 : error; // busy means that other volumes of this drive are still in use
    }
    // If we turned off a card reader, people would have to unplug it before they can use it again.
    if (!disks.property(drive, "Drive", "MediaRemovable").toBool()
        && disks.property(drive, "Drive", "CanPowerOff").toBool())
        disks.run(drive, "Drive", "PowerOff"); // ignore failures, because the volume is unmounted already
    return 0;
}

int ejectWithoutService(const Mount &mount)
{
    if (umount2(mount.path.constData(), UMOUNT_NOFOLLOW) != 0) {
        // Saved at once, since the calls that follow may change errno. If the umount program fails
        // as well, this first error is returned.
        const int error = errno;
        // The umount program can also unmount shares and volumes that ordinary users have mounted.
        const QStringList arguments = {"--", QFile::decodeName(mount.path)};
        if (error != EPERM || runChild("umount", arguments, flushTimeoutMs).exitCode != 0)
            return error;
    }
    // The kernel names optical drives sr0, sr1 and so on.
    if (QFileInfo(QFile::decodeName(mount.source)).fileName().startsWith("sr"))
        // Ignore failures, because the volume is unmounted already.
        std::ignore = openTray(QFile::decodeName(mount.source));
    return 0;
}
}

int ejectVolume(const QString &mountPath)
{
    // Removes a slash at the end, for instance, which would keep the path from matching a mount
    // below.
    const QString path = QDir::cleanPath(mountPath);
    if (!volumeTablePath().isEmpty())
        return ejectFromTable(path);
    if (path.startsWith("/dev/")) // an audio disc
        return openTray(path);
    const QList<Mount> all = currentMounts();
    // Such a volume is only a folder within the desktop's mount, so it has no entry of its own
    // that could be unmounted. Any failure of gio counts as busy.
    if (isDesktopMount(QFile::encodeName(path), all))
        return runChild("gio", {"mount", "--unmount", path}, flushTimeoutMs).exitCode == 0 ? 0 : EBUSY;
    if (path == "/" || isSystemFolder(QFile::encodeName(path)))
        return EBUSY; // unmounting "/" would make it read-only
    const QList<Mount> mounts = volumeMounts(all);
    const auto mount = std::find_if(mounts.begin(), mounts.end(),
        [&](const Mount &candidate) { return candidate.path == QFile::encodeName(path); });
    // The same error as for "NotMounted" from the disk service.
    if (mount == mounts.end())
        return EINVAL;
    const std::optional<DiskService> disks = DiskService::find();
    // The source of a share is a server, not a block device, so the service isn't asked about it.
    const QString block = disks && !isNetworkFileSystem(*mount)
        ? disks->blockObject(QFile::decodeName(mount->source))
        : QString();
    // A block object can only come from the service, so `disks` has a value whenever it is used
    // here.
    return block.isEmpty() ? ejectWithoutService(*mount) : ejectThrough(*disks, block);
}
}
