#pragma once

#include "core/base/hook.h"

#include <QStringList>
#include <functional>

// All sidecars that belong to a file. Whoever moves or deletes the file must do the same with them.
QStringList sidecarsThatFollow(const QString &path);

// Renames the sidecars of a file along with it. Create this before you rename the file, because sidecars are
// found by its name.
class SidecarsToRename {
public:
    using Renamed = std::function<void(const QString &from, const QString &to)>;

    SidecarsToRename() = default; // for a folder, which has none
    explicit SidecarsToRename(const QString &file);
    // Returns false if a sidecar kept its old name.
    [[nodiscard]] bool follow(
        const QString &renamedFile, const Renamed &renamed = [](const QString &, const QString &) {}) const;

private:
    struct Sidecar {
        QString path;
        QString extension;
        bool isAppended; // photo.cr2.xmp keeps both extensions, because photo.jpg may have its own sidecar
    };
    QList<Sidecar> m_sidecars;
};

// Whether a sidecar is a link to a file outside the cataloged folder. Such links on someone else's disk could
// point to your own files, so never read or change them. Outside of catalogs, the target must be in the
// sidecar's own folder.
bool leadsElsewhere(const QString &sidecar);

// What an XMP sidecar's content says about the file it belongs to. Any thread.
class Sidecars : public Hook<Sidecars> {
public:
    // Whether readers look for a sidecar of this file. Decided by the file's name alone.
    virtual bool mayHaveOne(const QString & /*media*/) { return true; }
    virtual bool belongsTo(const QString & /*sidecar*/, const QString & /*media*/) { return true; }
    // Called after a sidecar got the new name of its file.
    virtual void renamed(const QString & /*sidecar*/, const QString & /*media*/) { }
    // Null if the sidecar isn't in a cataloged folder.
    virtual QString catalogedFolderOf(const QString & /*sidecar*/) { return {}; }

protected:
    Sidecars() = default;
};
