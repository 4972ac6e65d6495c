#pragma once

#include "mediatools/ingest/ingestdevice.h"
#include "platform/cameras.h"

// A camera on a cable. It tells only the dates of its files, and is asked for one thing after the other.
class TavConnectedCamera : public IngestDevice {
public:
    explicit TavConnectedCamera(const platform::ConnectedCamera &camera);
    ~TavConnectedCamera() override;
    static QList<platform::ConnectedCamera> allNow(); // waits

    const platform::ConnectedCamera &camera() const { return m_camera; }
    Kind kind() const override { return Kind::Camera; }
    QString name() const override { return m_camera.model; }
    bool isThere() const override;
    Result fetch(const IngestFile &file, const QString &path, platform::CopyObserver &observer) override;
    int fetchesAtOnce() const override { return 3; } // one comes over the cable, others are flushed
    bool looksIntoFiles() const override { return false; }

private:
    class Listing;
    // On the thread of the cameras: null when it cannot be opened.
    platform::CameraConnection *connection(int *error) const;

    QString findIdentity() const override;
    void list(const IngestSession::Ref &session) override;
    void makeThumbnail(const IngestSession::Ref &session, const IngestFile &file) override;
    void remove(const IngestSession::Ref &session, const QList<IngestFile> &files) override;
    void letGo() override;
    std::shared_ptr<TavConnectedCamera> self();

    const platform::ConnectedCamera m_camera;
    mutable std::unique_ptr<platform::CameraConnection> m_connection; // only that thread touches it
    int m_thumbnailsWanted = 0;
};
