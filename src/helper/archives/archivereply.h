#pragma once

#include "metadata/client/archiveprotocol.h"

#include <QElapsedTimer>
#include <functional>

// Gathers what a lister finds, and sends it in portions.
class ArchiveReply {
public:
    using Send = std::function<void(const ArchivePortion &)>;
    explicit ArchiveReply(Send send);

    void add(ArchiveEntry entry);
    void getsOn(); // as often as work is done that gives no entry: the client then goes on waiting
    void finish(const ArchiveOutcome &outcome);
    bool hasEntries() const { return m_hasEntries; }

private:
    void send();

    const Send m_send;
    ArchivePortion m_portion;
    qsizetype m_bytes = 0;
    bool m_hasEntries = false;
    QElapsedTimer m_silence;
};

// A file of a RAR archive; of an empty one only its folder is kept.
void addRarFile(ArchiveEntry entry, ArchiveReply &reply);
