#pragma once

#include "core/base/results.h"
#include "platform/files/copying.h"

#include <QDateTime>
#include <QList>
#include <QStringList>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

// A photo or video on a device. A QDateTime is civil time: in UTC, but with the local clock time.
struct IngestFile {
    quint32 id = 0; // starts at 1 each time the device is opened
    QByteArray path; // relative to the device, such as "DCIM/100CANON/IMG_0001.JPG"
    QString name;
    quint64 size = 0;
    qint64 modified = 0; // Unix time; 0 if unknown
    // The same in local time. A device stores only one of the two, and the other one changes when people
    // travel to another time zone.
    qint64 modifiedLocally = 0;
    QDateTime created;
    QDateTime captured; // invalid if the file has no such date or the device doesn't read it
    QString maker, model;

    const QDateTime &bestDate() const { return captured.isValid() ? captured : created; }
};

// Receives events from an open device, always on the main thread.
class IngestListener {
public:
    // Some of the files, in no particular order.
    virtual void filesArrived(const QList<IngestFile> &files) = 0;
    // Gets the suffix of each file that is neither a photo nor a video. Called before allFilesListed().
    virtual void otherFilesFound(const QStringList & /*suffixes*/) { }
    virtual void allFilesListed() = 0; // never called if the device couldn't be opened
    virtual void filesRemoved(const QList<quint32> &ids) = 0;
    virtual void thumbnailArrived(quint32 id, const QByteArray &jpeg) = 0; // empty if there is none
    virtual void deviceHasTrouble(const QString &message) = 0; // a message to show; the device stays open

protected:
    ~IngestListener() = default;
};

// Lasts from opening a device until closing it. The device's threads use it to notify the listener, which
// gets no more events after end().
class IngestSession : public std::enable_shared_from_this<IngestSession> {
public:
    using Ref = std::shared_ptr<IngestSession>;

    explicit IngestSession(IngestListener *listener)
        : m_listener(listener)
    {
    }
    void end() { m_listener = nullptr; } // call this on the main thread
    bool isOpen() const { return m_listener; }
    // With Waits, tell() blocks until the listener is done, so that a window can keep up.
    enum class Telling { GoesOn, Waits };
    void tell(std::function<void(IngestListener &)> event, Telling telling = Telling::GoesOn);
    void tellOfDeletion(const QList<quint32> &removed, qsizetype wanted);

private:
    std::atomic<IngestListener *> m_listener;
};

// A source of photos: a folder, a card or a camera. Requests to cameras wait in one queue. Functions return
// quickly unless their comment says that they wait.
class IngestDevice : public std::enable_shared_from_this<IngestDevice> {
public:
    using Ref = std::shared_ptr<IngestDevice>;
    enum class Kind { Folder, Card, Camera };

    virtual ~IngestDevice() { close(); }

    virtual Kind kind() const = 0;
    virtual QString name() const = 0;
    virtual QString folder() const { return {}; } // for folders and cards
    // Identifies the device in the stored import dates. Waits until all files are listed, and returns
    // immediately after that.
    QString identity() const;
    // Whether this path leads to the file on the device itself. People can import into the folder that they
    // import from, and move copies back there.
    bool isOriginal(const IngestFile &file, const QString &path) const;
    virtual bool isThere() const = 0; // false if it was unplugged, so that all further copies will fail
    virtual bool isLocked() const { return false; } // true if files can't be deleted
    virtual bool canEject() const { return false; }
    // The folders and files that couldn't be read, as paths on the device. Complete once all files are
    // listed. People must know about them before they erase a card.
    QStringList unread() const;

    // Call this on the main thread. The listener gets all files and requested thumbnails until the device is
    // closed.
    void open(IngestListener *listener);
    void close();
    void wantThumbnail(const IngestFile &file); // the latest request is handled first
    void deleteFiles(const QList<IngestFile> &files); // files in a folder go to the Trash
    void eject(); // afterwards, IngestDeviceList no longer lists it

    // Called by IngestDownloads on its threads. Either copies the complete file to the disk or leaves nothing
    // behind. Returns Result::FileExistsAlready if the name is taken.
    virtual Result fetch(const IngestFile &file, const QString &path, platform::CopyObserver &observer) = 0;
    virtual int fetchesAtOnce() const { return 1; }
    // False if `captured`, `maker` and `model` are missing.
    virtual bool looksIntoFiles() const { return true; }

protected:
    void noteUnread(const IngestSession &session, const QByteArray &path); // any thread

private:
    virtual QString findIdentity() const = 0; // any thread; may write an ID to the medium
    // Called on the main thread. Slow work must run on other threads.
    virtual void list(const IngestSession::Ref &session) = 0;
    virtual void makeThumbnail(const IngestSession::Ref &session, const IngestFile &file) = 0;
    virtual void remove(const IngestSession::Ref &session, const QList<IngestFile> &files) = 0;
    virtual void goAway(const IngestSession::Ref &) { }
    virtual void letGo() { } // called after the session has ended

    IngestSession::Ref m_session;
    mutable std::mutex m_mutex;
    mutable QString m_identity;
    QStringList m_unread;
};

IngestDevice::Ref folderDevice(const QString &folder);
