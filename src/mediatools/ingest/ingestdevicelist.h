#pragma once

#include "mediatools/ingest/ingestdevice.h"

#include <QObject>

// The connected cards and cameras. Keeps searching for devices as long as it exists, so create it only while
// a window needs it. Use this on the main thread.
class IngestDeviceList : public QObject {
public:
    // `changed` is called after each change, and also when the first search is done.
    explicit IngestDeviceList(std::function<void()> changed);

    // In the order in which they were connected. A device stays the same object until it is disconnected.
    const QList<IngestDevice::Ref> &devices() const { return m_devices; }

private:
    // Cards and cameras are searched on separate threads, because either search may hang.
    struct Search {
        IngestDevice::Kind kind;
        QList<IngestDevice::Ref> (*devicesNow)();
        bool isRunning = false;
        bool runsAgain = false; // something changed during the search
        bool hasEnded = false;
    };
    void look(Search &search);
    void take(Search &search, const QList<IngestDevice::Ref> &found);

    const std::function<void()> m_changed;
    Search m_cards, m_cameras;
    QList<IngestDevice::Ref> m_devices;
    bool m_hasTold = false;
};
