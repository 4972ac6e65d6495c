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
    void look();
    void take(const QList<IngestDevice::Ref> &found);

    const std::function<void()> m_changed;
    QList<IngestDevice::Ref> m_devices;
    bool m_isLooking = false;
    bool m_looksAgain = false; // something has changed meanwhile
    bool m_hasLooked = false;
};
