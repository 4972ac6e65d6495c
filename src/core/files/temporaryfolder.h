#pragma once

#include "platform/files/unfinished.h"

#include <QString>
#include <optional>

// A new temporary folder that only the current user can open. It is deleted with everything in it when this
// object is destroyed or the program ends. After a crash, it is deleted at the next start.
class TemporaryFolder {
public:
    // With OtherPrograms, the folder stays when this program quits, because another one may still be reading
    // it. It is deleted at the next start.
    enum class Readers { Us, OtherPrograms };
    explicit TemporaryFolder(Readers readers);
    TemporaryFolder()
        : TemporaryFolder(Readers::Us)
    {
    }
    explicit TemporaryFolder(const QString &parent); // nothing, if that is null
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder &) = delete;

    QString path() const { return m_path; } // null if it couldn't be created
    void clear() const;

private:
    void makeIn(const QString &parent, Readers readers);

    QString m_path;
    std::optional<platform::UnfinishedFile> m_unfinished;
};

// Whether this many bytes can be written there and still leave some free space for other programs.
bool hasRoomFor(quint64 bytes, const QString &folder);
