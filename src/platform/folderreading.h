#pragma once

#include "platform/files.h"

#include <atomic>
#include <functional>

// Everything about the entries of one folder at once, for whoever walks a whole volume. Links are never
// followed, and nothing but the folder is opened.
namespace platform {

struct FolderEntry {
    enum Kind : quint8 { File, Folder, Link, Other }; // Other: pipes, sockets and devices

    QByteArrayView name; // followed by a 0
    quint64 size = 0;
    quint64 inode = 0;
    qint64 birth = 0; // Unix time; a stored creation date comes first; 0 when there is none
    qint64 modified = 0;
    int error = 0; // why only its name and perhaps its kind are known
    Kind kind = File;
    bool isMountPoint = false;
    bool hasOtherNames = false; // hard links
    bool hasAttributes = false; // extended ones of people and their programs, or a Mac's companion file
};

struct FolderListing {
    std::vector<char> names; // what those of the entries point into
    std::vector<FolderEntry> entries; // in the order of the file system
};

// Removes entries that are of no interest while only their names and kinds are known, which is far quicker
// than learning the rest. It is not called where the file system does not tell the kinds with the names.
using FolderSieve = std::function<void(std::vector<FolderEntry> &entries)>;

// Of a path of any length. ENOENT also when the folder no longer lies on the mounted volume of `root`;
// ECANCELED as soon as `stop` is set.
int readFolder(const QByteArray &path, const FileId &root, const std::atomic<bool> &stop,
    FolderListing *listing, const FolderSieve &sieve = {});

// A folder that is one thing to people, such as a Mac's application.
bool isPackage(const QByteArray &path);
}
