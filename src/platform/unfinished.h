#pragma once

#include <QByteArray>

// Files that are being written have hidden names, under which nobody catalogs them.
namespace platform {

enum class Unfinished { Copy, Edit };
QByteArray hiddenNameBeside(
    const QByteArray &path, Unfinished kind = Unfinished::Copy); // a new one each time
bool isUnfinishedFile(QByteArrayView name);
bool isUnfinishedFile(QByteArrayView name, Unfinished kind);

// Also of a folder, whatever rights its folders have got. Links are not followed.
void removeUnfinished(const QByteArray &path);

// Held by whoever makes such a file or folder, until it has been renamed or removed. Quitting ends threads in
// the midst of their work: what they were making then goes with them, or after a crash at the next start.
class UnfinishedFile {
public:
    explicit UnfinishedFile(QByteArray path);
    ~UnfinishedFile();
    UnfinishedFile(const UnfinishedFile &) = delete;

    const QByteArray &path() const { return m_path; }

    // The last that a program does: whoever begins or ends such a file from now on waits for ever.
    static void removeAll();
    // Writes down in this file what is being made, and removes what the last run had written there.
    static void keepRecord(const QByteArray &path);

private:
    const QByteArray m_path;
};
}
