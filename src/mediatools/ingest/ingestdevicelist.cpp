/*
 * Finds cards and cameras on background threads and merges them into one list on the main thread.
 * A volume change or the timer calls look(), which runs devicesNow on a new thread;
 * RunLoop::onMain then passes the result to take(). The search threads touch neither m_devices nor
 * the flags in Search, so these need no lock. The owner is told nothing until both kinds were
 * searched once.
 */
#include "mediatools/ingest/ingestdevicelist.h"

#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/cameradevice.h"
#include "mediatools/ingest/folderdevice.h"

#include <QDir>
#include <QPointer>
#include <thread>

namespace {
// True if the volume has the folder in which cameras store photos. On phones, it is inside one of the storage
// folders.
bool hasCameraFolder(const platform::Volume &volume)
{
    if (fePathIsFolder(volume.mountPath + "/DCIM"))
        return true;
    static const QStringList phones = {"mtp", "gphoto2", "afc"};
    const QStringList storages = phones.contains(volume.fileSystem)
        ? QDir(volume.mountPath).entryList(QDir::Dirs | QDir::NoDotAndDotDot)
        : QStringList();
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

QList<IngestDevice::Ref> camerasNow()
{
    QList<IngestDevice::Ref> cameras;
    const QList<platform::ConnectedCamera> connected = TavConnectedCamera::allNow();
    const QList<platform::Volume> volumes =
        connected.isEmpty() ? QList<platform::Volume>() : platform::mountedVolumes();
    for (const platform::ConnectedCamera &camera : connected) {
        // A camera that is also mounted as a volume with a camera folder is left to cardsNow().
        // Otherwise, it would be listed twice.
        const bool isCard = std::ranges::any_of(volumes, [&](const platform::Volume &volume) {
            return platform::isCameraVolume(volume, camera) && hasCameraFolder(volume);
        });
        if (!isCard)
            cameras << std::make_shared<TavConnectedCamera>(camera);
    }
    return cameras;
}

bool isSameDevice(const IngestDevice &one, const IngestDevice &other)
{
    using Camera = const TavConnectedCamera &;
    // Casting `other` relies on both devices having the same kind, which take() checks first.
    if (one.kind() == IngestDevice::Kind::Camera)
        return static_cast<Camera>(one).camera() == static_cast<Camera>(other).camera();
    // A card whose lock changed counts as another device, so take() replaces its object.
    return one.folder() == other.folder() && one.name() == other.name() && one.isLocked() == other.isLocked();
}
}

IngestDeviceList::IngestDeviceList(std::function<void()> changed)
    : m_changed(std::move(changed))
    , m_cards{IngestDevice::Kind::Card, cardsNow}
    , m_cameras{IngestDevice::Kind::Camera, camerasNow}
{
    constexpr double secondsBetween = 2; // there is no notification when a camera is connected
    platform::watchVolumes(this, [this](const QStringList &, const QStringList &) { look(m_cards); });
    RunLoop::every(secondsBetween, this, [this] { look(m_cameras); });
    look(m_cards);
    look(m_cameras);
}

void IngestDeviceList::look(Search &search)
{
    // Only one search of a kind runs at a time. Three calls during a search lead to just one more
    // search, which take() starts.
    search.runsAgain = search.isRunning;
    if (std::exchange(search.isRunning, true))
        return;
    // The thread gets its own copy of devicesNow, because the list may be deleted meanwhile.
    // `search` is a part of the list, so it is used only after `self` was checked on the main
    // thread.
    std::thread([self = QPointer<IngestDeviceList>(this), &search, devicesNow = search.devicesNow] {
        const QList<IngestDevice::Ref> found = devicesNow();
        RunLoop::onMain(
            [self, found, &search] {
                if (self)
                    self->take(search, found);
            },
            false);
    }).detach();
}

void IngestDeviceList::take(Search &search, const QList<IngestDevice::Ref> &found)
{
    const auto isAmong = [](const QList<IngestDevice::Ref> &devices, const IngestDevice::Ref &device) {
        return std::ranges::any_of(devices, [&](const IngestDevice::Ref &other) {
            return device->kind() == other->kind() && isSameDevice(*device, *other);
        });
    };
    const QList<IngestDevice::Ref> before = m_devices;
    m_devices.removeIf([&](const IngestDevice::Ref &device) {
        return device->kind() == search.kind && !isAmong(found, device);
    });
    std::ranges::copy_if(found, std::back_inserter(m_devices),
        [&](const IngestDevice::Ref &device) { return !isAmong(before, device); });
    // Must be reset before look(), which would otherwise only set runsAgain again.
    search.isRunning = false;
    search.hasEnded = true;
    if (std::exchange(search.runsAgain, false))
        look(search);
    const bool isKnown = m_cards.hasEnded && m_cameras.hasEnded;
    // The first report comes even if nothing was found. After that, the lists differ only if a
    // device was added or removed, because known devices keep their objects.
    if (isKnown && (!std::exchange(m_hasTold, true) || m_devices != before))
        m_changed();
}
