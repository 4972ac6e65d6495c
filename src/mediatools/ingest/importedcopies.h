#pragma once

#include "core/files/filemoves.h"
#include "mediatools/ingest/importedfiles.h"

#include <QMultiHash>

// Remembers where the copies of imported files were saved, and how to recognize them. People may have deleted
// a copy since, or a different file may have its name, and they must know that before they erase the card.
// Can be used on any thread.
class ImportedCopies {
public:
    // Reads the lists. Files on this device are no copies of themselves.
    explicit ImportedCopies(IngestDevice::Ref device = {});

    enum class State {
        Unknown, // never imported, or by an earlier version that didn't remember where it saved the copy
        Missing, // deleted, or renamed, moved or replaced by another program
        Unfinished, // left by an interrupted import, so the next one may still change it
        Finished, // only people may change it
    };
    struct Copy {
        State state = State::Unknown;
        QString path = {};
    };
    // Says what an import already has of a file, from any device. Looks for the copy on its disk, or only in
    // this folder. People may have changed its metadata.
    Copy find(const IngestFile &file, const QString &folder = {}) const;

    // Call this just before the copy gets its final path, so that a crash in between does no harm.
    static Result add(const IngestFile &file, const QString &copy, const QString &finalPath);

private:
    struct Saved {
        quint64 size, modified, middle; // see middleOf()
        QByteArrayView path;
        qsizetype movesBefore; // the number of moves in the list before this copy

        bool isAt(const QByteArray &place) const;
    };
    QByteArray placeOf(const Saved &copy) const; // null if it is missing

    const IngestDevice::Ref m_device;
    QByteArray m_list;
    QMultiHash<quint64, Saved> m_copies; // by ImportedFiles::keysOf()
    std::vector<std::pair<QByteArrayView, QByteArrayView>> m_moves; // from and to; the oldest first
    const ImportedFiles m_finished = ImportedFiles::ofAllDevices();
};

// Notes where people move the copies, and folders that may contain some, in this program.
class FollowedCopies : public FileMoves {
public:
    void moved(const QString &from, const QString &to) override;
};
