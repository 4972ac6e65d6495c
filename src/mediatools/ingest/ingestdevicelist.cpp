#include "mediatools/ingest/ingestdevicelist.h"

#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/folderdevice.h"

#include <QDir>
#include <QPointer>
#include <thread>

namespace {
// Where cameras keep their photos. A phone that the desktop has opened shows its storages first.
bool hasCameraFolder(const platform::Volume &volume)
{
    if (fePathIsFolder(volume.mountPath + "/DCIM"))
        return true;
    const bool isPhone =
        volume.fileSystem == "mtp" || volume.fileSystem == "gphoto2" || volume.fileSystem == "afc";
    const QStringList storages =
        isPhone ? QDir(volume.mountPath).entryList(QDir::Dirs | QDir::NoDotAndDotDot) : QStringList();
    return std::ranges::any_of(storages,
        [&](const QString &storage) { return fePathIsFolder(volume.mountPath + '/' + storage + "/DCIM"); });
}

QList<IngestDevice::Ref> cardsNow()
{
    QList<IngestDevice::Ref> cards;
    for (const platform::Volume &volume : platform::mountedVolumes()) {
        if (hasCameraFolder(volume))
            cards << std::make_shared<TavCameraCard>(volume);
    }
    return cards;
}

bool isSameDevice(const IngestDevice::Ref &one, const IngestDevice::Ref &other)
{
    return one->kind() == other->kind() && one->name() == other->name() && one->folder() == other->folder()
        && one->isLocked() == other->isLocked();
}
}

IngestDeviceList::IngestDeviceList(std::function<void()> changed)
    : m_changed(std::move(changed))
{
    platform::watchVolumes(this, [this](const QStringList &, const QStringList &) { look(); });
    look();
}

// A volume that no longer answers holds up a thread, and not the window.
void IngestDeviceList::look()
{
    m_looksAgain = m_isLooking;
    if (std::exchange(m_isLooking, true))
        return;
    std::thread([self = QPointer<IngestDeviceList>(this)] {
        const QList<IngestDevice::Ref> found = cardsNow();
        RunLoop::onMain(
            [=] {
                if (self)
                    self->take(found);
            },
            false);
    }).detach();
}

void IngestDeviceList::take(const QList<IngestDevice::Ref> &found)
{
    m_isLooking = false;
    const auto isAmong = [](const QList<IngestDevice::Ref> &devices) {
        return [&devices](const IngestDevice::Ref &device) {
            return std::ranges::any_of(
                devices, [&](const IngestDevice::Ref &other) { return isSameDevice(device, other); });
        };
    };
    QList<IngestDevice::Ref> now = m_devices;
    now.removeIf(std::not_fn(isAmong(found)));
    std::ranges::copy_if(found, std::back_inserter(now), std::not_fn(isAmong(m_devices)));
    const bool isNews = now != m_devices || !std::exchange(m_hasLooked, true);
    m_devices = now;
    if (std::exchange(m_looksAgain, false))
        look();
    if (isNews)
        m_changed();
}
