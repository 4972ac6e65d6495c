#pragma once

#include "mediatools/ingest/ingestdevice.h"
#include "platform/volumes/cameras.h"

// A camera connected by cable. It reports only the dates of its files, and handles only one request at a
// time.
class TavConnectedCamera : public IngestDevice {
public:
    explicit TavConnectedCamera(const platform::ConnectedCamera &camera);
    ~TavConnectedCamera() override;
    static QList<platform::ConnectedCamera> allNow(); // blocks until the cameras have answered

    const platform::ConnectedCamera &camera() const { return m_camera; }
    Kind kind() const override { return Kind::Camera; }
    QString name() const override { return m_camera.model; }
    bool isThere() const override;
    Result fetch(const IngestFile &file, const QString &path, platform::CopyObserver &observer) override;
    int fetchesAtOnce() const override { return 3; } // one is transferred while others are flushed to disk
    bool looksIntoFiles() const override { return false; }

private:
    class Listing;
    // Call this on the camera thread. Returns null if the camera can't be opened.
    platform::CameraConnection *connection(int *error) const;

    QString findIdentity() const override;
    void list(const IngestSession::Ref &session) override;
    void makeThumbnail(const IngestSession::Ref &session, const IngestFile &file) override;
    void remove(const IngestSession::Ref &session, const QList<IngestFile> &files) override;
    void letGo() override;
    std::shared_ptr<TavConnectedCamera> self();

    const platform::ConnectedCamera m_camera;
    mutable std::unique_ptr<platform::CameraConnection> m_connection; // used only on the camera thread
    int m_thumbnailsWanted = 0;
};
