#pragma once

#include "catalog/items/itemref.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/listings/listedcatalog.h"

#include <QUrl>

class ArrivingFile;
class Progress;

// What became of a request to an online store.
struct CloudOutcome {
    int result = 0; // 0: it was done. Result::Cancelled, or why it was not
    QString reason; // in words for people, where the result has none; never an address, a key or a token
    // Nobody has connected this account yet, or the service takes its key no more.
    bool needsPeople = false;
    bool concernsAll = false; // further requests would fail in the same way

    static CloudOutcome failed(const QString &reason) { return {Result::Failed, reason}; }
    static CloudOutcome cancelled() { return {Result::Cancelled}; }
    bool isDone() const { return result == 0; }
    bool isCancelled() const { return result == Result::Cancelled; }
    QString text() const; // the reason, or that of the result
};

// A file or folder of a store, as its catalogue knows it.
struct CloudItem {
    QStringList
        names; // of the folders it lies in, and its own, as the service has them; none: all of the store
    QString id; // what the listing put into ItemField::MoreText
    quint64 size = 0;
    bool isFolder = false;

    static std::optional<CloudItem> of(const VextalItem &item); // empty: it lies in no cloud catalogue
    static CloudItem of(const ItemReader &item);
    QString path() const { return names.join('/'); }
    QString name() const { return names.value(names.size() - 1); }
};

// One that can be part of a path, there as here: no other folder is meant by it.
bool isPlainName(const QString &name);

// By what a catalogue is known as that of a store.
struct CloudIdentity {
    quint32 volumeType = 0;
    quint32 idField = 0; // CatalogField::BackblazeId or DropboxId
    QString id;
    QString volumeName;
    QString catalogName; // of a new one
};

// What list() fills. IDs, counts and sizes of folders are the catalogue's business; names go in unchanged.
struct CloudListing {
    ListedCatalog &catalog;
    struct Unread {
        quint32 folder; // in the catalogue
        QStringList names; // from the top to its own
    };
    std::vector<Unread> unread =
        {}; // what the service does not show just now: an update leaves in it what it had
    quint64 leftOut = 0; // files with names that no catalogue takes; the log has them
    bool mayAsk = true; // else nobody is there to unlock the keyring
};

// A bucket or an account. All calls come from one thread at a time, which may wait and is never the main one;
// they return soon after Progress::isCancelled(), with Result::Cancelled. Each connects by itself, and renews
// what has expired, but asks nobody: CloudOutcome::needsPeople.
class CloudStore {
public:
    virtual ~CloudStore() = default;

    virtual CloudIdentity identity() const = 0; // any thread
    virtual CloudOutcome connect(Progress &progress) = 0; // for work that is not to begin in vain
    // Everything that the store holds. Only success may replace a catalogue.
    virtual CloudOutcome list(CloudListing &listing, Progress &progress) = 0;
    // The bytes go through askPatiently(), with the file as its target, and are compared with what the
    // service says of them. The progress tells of all files that are wanted, so it is only asked.
    virtual CloudOutcome download(const CloudItem &file, ArrivingFile &target, Progress &progress) = 0;
    virtual CloudOutcome remove(const CloudItem &item, Progress &progress) = 0;

    // Where the service can do that.
    virtual CloudOutcome rename(const CloudItem &item, const QString &name, Progress &progress);
    virtual CloudOutcome makeLink(const CloudItem &file, QUrl *link, Progress &progress);
};
