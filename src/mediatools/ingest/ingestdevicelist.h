#pragma once

#include "mediatools/ingest/ingestdevice.h"

#include <QObject>

// The cards and cameras that are connected. It looks for them while it lives, so a window has one only while
// it is open. Main thread.
class IngestDeviceList : public QObject {
public:
    // Called after each change, and once when it is known what is there.
    explicit IngestDeviceList(std::function<void()> changed);

    // In the order of their arrival. A device is the same object for as long as it is connected.
    const QList<IngestDevice::Ref> &devices() const { return m_devices; }

private:
    // Cards and cameras are looked for on threads of their own, for either may not answer.
    struct Search {
        IngestDevice::Kind kind;
        QList<IngestDevice::Ref> (*devicesNow)();
        bool isRunning = false;
        bool runsAgain = false; // something has changed meanwhile
        bool hasEnded = false;
    };
    void look(Search &search);
    void take(Search &search, const QList<IngestDevice::Ref> &found);

    const std::function<void()> m_changed;
    Search m_cards, m_cameras;
    QList<IngestDevice::Ref> m_devices;
    bool m_hasTold = false;
};
