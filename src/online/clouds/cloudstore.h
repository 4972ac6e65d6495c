#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/listings/listedcatalog.h"

#include <QUrl>

class ArrivingFile;
class Progress;

// The result of a request to an online store.
struct CloudOutcome {
    int result = 0; // 0 if it succeeded; otherwise, Result::Cancelled or the error
    QString reason; // a message for people if `result` has none; never contains an address, a key or a token
    // People must connect first, because they never have, or because the service no longer accepts their key.
    bool needsPeople = false;
    bool concernsAll = false; // true if all further requests would fail for the same reason
    bool wasOvertaken = false; // true if people were changing the store, so listing it again may succeed

    static CloudOutcome failed(const QString &reason) { return {Result::Failed, reason}; }
    static CloudOutcome cancelled() { return {Result::Cancelled}; }
    bool isDone() const { return result == 0; }
    bool isCancelled() const { return result == Result::Cancelled; }
    QString text() const; // `reason`, or the text for `result`
};

// A file or folder in a store, as described in its catalog.
struct CloudItem {
    // Names of its parent folders and its own, as the service spells them. Empty for the whole store.
    QStringList names;
    QString id; // the value that the listing stored in ItemField::MoreText
    quint64 size = 0;
    TMTime modified = 0;
    bool isFolder = false;

    static CloudItem of(const ItemReader &item);
    QString path() const { return names.join('/'); }
    QString name() const { return names.value(names.size() - 1); }
};

// True if the name can safely be part of a path, both here and in the store: it isn't "..", for example.
bool isPlainName(const QString &name);

// What identifies the catalog of a store.
struct CloudIdentity {
    quint32 volumeType = 0;
    quint32 idField = 0; // CatalogField::BackblazeId or DropboxId
    QString id;
    QString volumeName;
    QString catalogName; // the initial name of a new catalog
};

// Receives the results of list(). The catalog assigns IDs and calculates counts and folder sizes. Add names
// exactly as the service spells them.
struct CloudListing {
    ListedCatalog &catalog;
    struct Unread {
        quint32 folder; // its ID in the catalog
        QStringList names; // from the top down to the folder itself
    };
    // Folders that the service can't list right now. An update keeps their previous contents.
    std::vector<Unread> unread = {};
    quint64 leftOut = 0; // files whose names a catalog can't store; they are listed in the log
    bool mayAsk = true; // false if nobody is there to unlock the keyring
};

// A bucket or an account. Only one worker thread at a time may call these functions, which wait for the
// service. After Progress::isCancelled(), they soon return Result::Cancelled. They connect and renew expired
// access automatically. If people must do something, they don't ask, but set CloudOutcome::needsPeople.
class CloudStore {
public:
    virtual ~CloudStore() = default;

    virtual CloudIdentity identity() const = 0; // can be called on any thread
    virtual CloudOutcome connect(Progress &progress) = 0; // lets work fail early if there is no connection
    // Lists everything in the store. An existing catalog may only be replaced if this succeeds.
    virtual CloudOutcome list(CloudListing &listing, Progress &progress) = 0;
    // Downloads the file with askPatiently() and compares it with the size and checksum from the service.
    // `progress` covers all downloaded files, so this only checks whether it was canceled.
    virtual CloudOutcome download(const CloudItem &file, ArrivingFile &target, Progress &progress) = 0;
    virtual CloudOutcome remove(const CloudItem &item, Progress &progress) = 0;

    // These fail unless the service supports them.

    // Some services give a renamed file a new date. The catalog needs that for the next change of the file.
    // `modified` is 0 if the date hasn't changed or isn't certain.
    virtual CloudOutcome rename(
        const CloudItem &item, const QString &name, TMTime *modified, Progress &progress);
    virtual CloudOutcome makeLink(const CloudItem &file, QUrl *link, Progress &progress);
};
