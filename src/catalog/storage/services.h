#pragma once

#include <QString>
#include <functional>

// What the model asks of those above it. Until they fill it in, the answers are honest ones for a program
// without them.
struct CatalogServices {
    std::function<bool()> findIsRunning = [] { return false; };
    std::function<void()> stopFinds = [] {}; // returns when none runs
    std::function<QString(quint32 catalog)> mountedPath = [](quint32) {
        return QString();
    }; // null: not mounted
    std::function<QString(quint32 catalog)> pleaseInsert = [](quint32) { return QString(); }; // asks people
    // Whether files may be changed on what mountedPath() answers: cards of one make all look alike. Without
    // `mayAsk` on any thread.
    std::function<bool(quint32 catalog, bool mayAsk)> volumeIsCertain = [](quint32, bool) { return true; };
    std::function<void(quint32 catalog)> mountVolume = [](quint32) {}; // a file server, without asking
    std::function<QString(const QString &image)> mountDiskImage = [](const QString &) { return QString(); };
    // A move has given an item another ID.
    std::function<void(quint32 catalog, quint32 oldID, quint32 newID)> itemRenumbered = [](auto...) {};
    // An XMP sidecar follows its file to a new name, and may say inside whose it is.
    std::function<void(const QString &sidecar, const QString &file)> sidecarRenamed = [](const auto &...) {};
    // exiftool.
    std::function<bool(const QString &name)> metadataToolCanWrite = [](const QString &) { return false; };
    std::function<int(const QString &path)> captureMilliseconds = [](const QString &) { return 0; };
    std::function<quint32(const QString &name)> findAlbumByName = [](const QString &) {
        return 0;
    }; // 0: none
    std::function<void(quint32 catalog)> forgetMount = [](quint32) {};
    std::function<QString(const QString &path)> volumeDiskID = [](const QString &) { return QString(); };
    std::function<void(const QString &databaseFolder)> loadDatabaseSettings = [](const QString &) {};
};
CatalogServices &catalogServices();
