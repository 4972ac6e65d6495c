#pragma once

#include "platform/unfinished.h"

#include <QString>
#include <optional>

// A new folder among the temporary files that only we can enter. It goes with all it holds when this does,
// or the program; one that a crash has left goes at the next start.
class TemporaryFolder {
public:
    // What another program may still read when this one has quit also goes at the next start.
    enum class Readers { Us, OtherPrograms };
    explicit TemporaryFolder(Readers readers);
    TemporaryFolder()
        : TemporaryFolder(Readers::Us)
    {
    }
    explicit TemporaryFolder(const QString &parent); // in which to make it; null: it isn't made
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder &) = delete;

    QString path() const { return m_path; } // null when it could not be made
    void clear() const;

private:
    void makeIn(const QString &parent, Readers readers);

    QString m_path;
    std::optional<platform::UnfinishedFile> m_unfinished;
};

// Whether that much can be written there without taking the last of the volume from everybody else.
bool hasRoomFor(quint64 bytes, const QString &folder);
