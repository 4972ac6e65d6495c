#pragma once

#include "platform/files/files.h"

#include <QByteArray>

// Files that are being written have hidden names, so that nobody catalogs them.
namespace platform {

enum class Unfinished { Copy, Edit };
QByteArray hiddenNameBeside(
    const QByteArray &path, Unfinished kind = Unfinished::Copy); // a new name each time
bool isUnfinishedFile(QByteArrayView name);
bool isUnfinishedFile(QByteArrayView name, Unfinished kind);

// Also removes folders, even if their permissions would prevent that. Doesn't follow links.
void removeUnfinished(const QByteArray &path);

// Create this before you create such a file or folder, and keep it until the file was renamed or removed.
// Quitting stops threads in the middle of their work. Their unfinished files are then removed, or after a
// crash, at the next start.
class UnfinishedFile {
public:
    explicit UnfinishedFile(QByteArray path);
    ~UnfinishedFile();
    UnfinishedFile(const UnfinishedFile &) = delete;

    const QByteArray &path() const { return m_path; }

    // Removes the file because of an error or because people pressed Stop. If its disk was unplugged, the
    // file is removed when the disk is back.
    void giveUp();
    // Call this if the file was renamed, but flushing the folder failed. If the disk was unplugged, it may
    // still have the file under its hidden name.
    void wasNotFlushed() { m_isLeft = true; }
    static void removeLeft(); // call this when a disk has been mounted; doesn't wait for the disk

    // The last step of quitting. After this, threads that create or destroy an UnfinishedFile are blocked
    // forever.
    static void removeAll();
    // Keeps a list of unfinished files in this file, and removes those that the last run has left.
    static void keepRecord(const QByteArray &path);

private:
    const QByteArray m_path;
    FileId m_folder; // if this changes, the disk is gone
    bool m_isLeft = false;
};
}
