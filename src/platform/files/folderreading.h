#pragma once

#include "platform/files/files.h"

#include <atomic>
#include <functional>

// Reads all information about the contents of a folder at once, for walking through whole volumes. Doesn't
// follow links, and opens nothing but the folder.
namespace platform {

struct FolderEntry {
    enum Kind : quint8 { File, Folder, Link, Other }; // Other: pipes, sockets and devices

    QByteArrayView name; // followed by a zero byte
    quint64 size = 0;
    quint64 inode = 0;
    qint64 birth = 0; // Unix time; a stored creation date takes precedence; 0 if there is none
    qint64 ownBirth = 0; // the one that the file system gave it, in nanoseconds since 1970
    qint64 modified = 0;
    qint64 touched = 0; // when its name, folder or attributes last changed; 0 if never
    int error = 0; // if set, only the name and perhaps the kind are known
    Kind kind = File;
    bool isMountPoint = false;
    bool hasOtherNames = false; // hard links
    // Extended attributes from people and their programs, or a Mac's companion file.
    bool hasAttributes = false;
};

struct FolderListing {
    std::vector<char> names; // the entries' names point to this
    std::vector<FolderEntry> entries; // in the order of the file system
    // When the folder last changed, in nanoseconds since 1970. This can be later than its modification date,
    // because rsync and others restore that after they have changed a folder.
    qint64 changed = 0;
};

// Removes uninteresting entries when only their names and kinds are known, which is much faster than reading
// everything about them. Not called if the file system doesn't provide kinds along with names.
using FolderSieve = std::function<void(std::vector<FolderEntry> &entries)>;

// `path` can have any length. Returns ENOENT if the folder doesn't exist or is no longer on the same volume
// as `root`, and ECANCELED if `stop` was set.
int readFolder(const QByteArray &path, const FileId &root, const std::atomic<bool> &stop,
    FolderListing *listing, const FolderSieve &sieve = {});

// Whether a folder looks like a single file to people, such as a Mac application.
bool isPackage(const QByteArray &path);
}
