#pragma once

#include "core/base/results.h"
#include "platform/copying.h"

#include <QDateTime>
#include <QList>
#include <QString>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

// A photo or film that a device has. Dates are civil time: a QDateTime in UTC with what the clock shows.
struct IngestFile {
    quint32 id = 0; // from 1, within one opening of the device
    QByteArray path; // within the device: "DCIM/100CANON/IMG_0001.JPG"
    QString name;
    quint64 size = 0;
    QDateTime created, modified;
    QDateTime captured; // invalid: the file does not say, or the device has not looked into it
    QString maker, model;

    const QDateTime &bestDate() const { return captured.isValid() ? captured : created; }
};

// Hears of an open device, always on the main thread.
class IngestListener {
public:
    virtual void filesArrived(const QList<IngestFile> &files) = 0; // a portion, in no particular order
    virtual void otherFilesFound(qsizetype /*count*/) { } // neither photos nor films; before allFilesListed()
    virtual void allFilesListed() = 0; // never, when the device could not be opened
    virtual void filesRemoved(const QList<quint32> &ids) = 0;
    virtual void thumbnailArrived(quint32 id, const QByteArray &jpeg) = 0; // empty: there is none
    virtual void deviceHasTrouble(const QString &message) = 0; // a sentence to show; the device stays open

protected:
    ~IngestListener() = default;
};

// One opening of a device. Its threads tell the listener through it, who hears nothing after the end.
class IngestSession : public std::enable_shared_from_this<IngestSession> {
public:
    using Ref = std::shared_ptr<IngestSession>;

    explicit IngestSession(IngestListener *listener)
        : m_listener(listener)
    {
    }
    void end() { m_listener = nullptr; } // main thread
    bool isOpen() const { return m_listener; }
    enum class Telling { GoesOn, Waits }; // the latter lets a window keep pace
    void tell(std::function<void(IngestListener &)> event, Telling telling = Telling::GoesOn);
    void tellOfDeletion(const QList<quint32> &removed, qsizetype wanted);

private:
    std::atomic<IngestListener *> m_listener;
};

// Where photos are copied from: a folder, a card or a camera. Of a camera all calls wait in one line, so none
// of these is slow unless its comment says that it waits.
class IngestDevice : public std::enable_shared_from_this<IngestDevice> {
public:
    using Ref = std::shared_ptr<IngestDevice>;
    enum class Kind { Folder, Card, Camera };

    virtual ~IngestDevice() { close(); }

    virtual Kind kind() const = 0;
    virtual QString name() const = 0;
    virtual QString folder() const { return {}; } // of a folder or card
    // What the date of the last download is kept under. It waits until all files are listed; then it is
    // known.
    QString identity() const;
    virtual bool isThere() const = 0; // false: pulled out, so every further download fails
    virtual bool isLocked() const { return false; } // nothing can be deleted
    virtual bool canEject() const { return false; }

    // Main thread. The listener hears of all files, and of what it asks for, until the device is closed.
    void open(IngestListener *listener);
    void close();
    void wantThumbnail(const IngestFile &file); // the last one that was asked for comes first
    void deleteFiles(const QList<IngestFile> &files); // those of a folder go to the Trash
    void eject(); // once it has gone, an IngestDeviceList no longer has it

    // For IngestDownloads, on its threads. Afterwards a whole file of that name is on the disk, or nothing of
    // it. Result::FileExistsAlready when something has the name.
    virtual Result fetch(const IngestFile &file, const QString &path, platform::CopyObserver &observer) = 0;
    // The XMP beside a file that belongs to it, to be fetched as well. Its path is empty when there is none.
    virtual IngestFile sidecarOf(const IngestFile &) const { return {}; }
    virtual int fetchesAtOnce() const { return 1; }
    virtual bool looksIntoFiles() const { return true; } // false: `captured`, `maker` and `model` are missing

private:
    virtual QString findIdentity() const = 0; // any thread; may write an ID onto the medium
    // Main thread; what takes its time happens on others.
    virtual void list(const IngestSession::Ref &session) = 0;
    virtual void makeThumbnail(const IngestSession::Ref &session, const IngestFile &file) = 0;
    virtual void remove(const IngestSession::Ref &session, const QList<IngestFile> &files) = 0;
    virtual void goAway(const IngestSession::Ref &) { }
    virtual void letGo() { } // the session has ended

    IngestSession::Ref m_session;
    mutable std::mutex m_mutex;
    mutable QString m_identity;
};

IngestDevice::Ref folderDevice(const QString &folder);
