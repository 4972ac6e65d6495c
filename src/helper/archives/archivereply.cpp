/*
 * Passes archive entries on in portions: when enough bytes have gathered, when getsOn finds that
 * nothing was sent for over 200 ms, or at the end together with the outcome. Each sending empties
 * the portion and restarts both measures.
 */
#include "helper/archives/archivereply.h"

ArchiveReply::ArchiveReply(Send send)
    : m_send(std::move(send))
{
    m_silence.start();
}

void ArchiveReply::add(ArchiveEntry entry)
{
    // Fits into the pipe's buffer, so both sides can work at the same time.
    constexpr qsizetype besidesPath = 29, fullPortion = 48 << 10;
    // Stays true after the portion is emptied, so it covers the whole archive.
    m_hasEntries = true;
    m_bytes += besidesPath + entry.path.size();
    m_portion.entries.push_back(std::move(entry));
    if (m_bytes >= fullPortion)
        send();
}

void ArchiveReply::getsOn()
{
    constexpr qint64 longestSilenceMs = 200;
    if (m_silence.hasExpired(longestSilenceMs))
        send();
}

void ArchiveReply::finish(const ArchiveOutcome &outcome)
{
    m_portion.outcome = outcome;
    send();
}

void ArchiveReply::send()
{
    m_send(m_portion);
    m_portion.entries.clear();
    m_bytes = 0;
    m_silence.restart();
}

void addRarFile(ArchiveEntry entry, ArchiveReply &reply)
{
    // For an empty "a/b/c.txt", the folder "a/b" is added. Without a folder in its path, nothing
    // is.
    if (entry.size > 0)
        reply.add(std::move(entry));
    else if (const qsizetype slash = entry.path.lastIndexOf('/'); slash > 0)
        reply.add({entry.path.first(slash), ArchiveEntry::Folder});
}
