#pragma once

#include "metadata/client/archiveprotocol.h"

#include <QElapsedTimer>
#include <functional>

// Collects the entries that a lister finds and sends them in portions.
class ArchiveReply {
public:
    using Send = std::function<void(const ArchivePortion &)>;
    explicit ArchiveReply(Send send);

    void add(ArchiveEntry entry);
    void getsOn(); // call this during long work without new entries, so that the client keeps waiting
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

// Adds a file of a RAR archive. Empty files are left out; only their folder is added.
void addRarFile(ArchiveEntry entry, ArchiveReply &reply);
