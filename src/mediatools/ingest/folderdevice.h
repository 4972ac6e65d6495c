#pragma once

#include "mediatools/ingest/ingestdevice.h"
#include "platform/volumes/volumes.h"

// The photos and videos in a folder and its subfolders.
class TavCameraFolderDevice : public IngestDevice {
public:
    explicit TavCameraFolderDevice(const QString &folder);

    Kind kind() const override { return Kind::Folder; }
    QString name() const override;
    QString folder() const override { return m_folder; }
    bool isThere() const override; // false if another card has taken its place since the files were listed
    Result fetch(const IngestFile &file, const QString &path, platform::CopyObserver &observer) override;
    int fetchesAtOnce() const override;

protected:
    // While the device is being ejected, only running copies may still read from it.
    void setLeaving(bool isLeaving) { m_isLeaving = isLeaving; }

private:
    std::shared_ptr<TavCameraFolderDevice> self();
    QString findIdentity() const override;
    void list(const IngestSession::Ref &session) override;
    void makeThumbnail(const IngestSession::Ref &session, const IngestFile &file) override;
    void remove(const IngestSession::Ref &session, const QList<IngestFile> &files) override;
    bool isAsListed(const IngestFile &file) const;
    virtual Result removeFile(const QString &path) const;

    const QString m_folder;
    const QByteArray m_root; // ends with "/"
    // The folder as its files were listed. Cards in the same reader can have the same numbers, but not the
    // same disk ID.
    struct Listed {
        platform::FileId folder; // all 0 before that
        QString diskID; // null if there is none
    };
    Listed listed() const;
    void setListed(const Listed &listed);

    mutable std::mutex m_mutex;
    Listed m_listed;
    int m_thumbnailsWanted = 0;
    std::atomic<bool> m_isLeaving = false;
    mutable std::atomic<int> m_filesAtOnce = 0; // 0 if not known yet
};

// A whole volume that has the folder cameras create, such as a memory card.
class TavCameraCard : public TavCameraFolderDevice {
public:
    explicit TavCameraCard(const platform::Volume &volume);

    Kind kind() const override { return Kind::Card; }
    QString name() const override { return m_volume.name; }
    bool isThere() const override;
    bool isLocked() const override { return m_volume.readOnly; }
    bool canEject() const override { return m_volume.ejectable; }

private:
    QString findIdentity() const override;
    Result removeFile(const QString &path) const override;
    void goAway(const IngestSession::Ref &session) override;

    const platform::Volume m_volume;
};
