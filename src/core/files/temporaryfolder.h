#pragma once

#include <QString>

// A new folder among the temporary files that only we can enter. It goes with all it holds when this does;
// one that a crash has left goes at the next start.
class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder &) = delete;

    QString path() const { return m_path; } // null when it could not be made
    void clear() const;

private:
    QString m_path;
};

// Whether that much can be written there without taking the last of the volume from everybody else.
bool hasRoomFor(quint64 bytes, const QString &folder);
