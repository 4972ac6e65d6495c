#pragma once

#include "controls/dialogs/toolwindow.h"
#include "core/base/latestjob.h"
#include "mediatools/ingest/ingestdevicelist.h"
#include "mediatools/ingest/ingestsettings.h"

#include <QPointer>
#include <QThreadPool>

class IngestAfterwards;
class IngestGrid;
class IngestOptions;
class KVColorButton;
class QBoxLayout;
class QComboBox;
class QLabel;
class QPushButton;
struct IngestReport;

// Shows the photos and videos on a camera, card or folder, and imports those that people select. There is one
// window for connected devices and one for folders, each with its own settings. If people close the window,
// an import continues in the list of running tasks.
class TavImageCapture : public ToolWindow, private IngestListener {
public:
    static TavImageCapture &imageCaptureSingleton();
    static TavImageCapture &folderImporterSingleton();

    void showImageCaptureWindow();
    void startFolderIngest(); // asks for the folder
    void showFolderIngestForPath(const QString &folder);

protected:
    void changeEvent(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void appWillTerminate() override;
    void databaseLoaded() override;

private:
    struct Batch;

    TavImageCapture(Keys keys, const QString &settings, const QString &title);
    QBoxLayout *deviceBar();
    QBoxLayout *selectionBar();

    void updateDevicePopup();
    void talkToDevice(const IngestDevice::Ref &device); // null for no device
    void markImportedItems();
    std::function<bool(const IngestFile &)> filesAtDestination() const;
    void selectFiles(const std::function<bool(const IngestFile &)> &which);
    void selectNewItems();
    void selectTodaysItems();
    void deleteItems();
    void eject();
    bool isBusy() const; // true while files are being copied from the device in the window
    void showNotice(const QString &text);
    void hideNotice();
    void updateAmountAndSelection();
    void showWarnings();

    void downloadButtonHit();
    // Returns no function if the device can't be ejected.
    std::function<void()> ejectionOf(const IngestDevice::Ref &device);
    void batchEnded(const IngestReport &report);

    void filesArrived(const QList<IngestFile> &files) override;
    void otherFilesFound(const QStringList &suffixes) override;
    void allFilesListed() override;
    void filesRemoved(const QList<quint32> &ids) override;
    void thumbnailArrived(quint32 id, const QByteArray &jpeg) override;
    void deviceHasTrouble(const QString &message) override;

    IngestSettings m_settings;
    QLabel *const m_folder;
    QLabel *const m_devicesTitle;
    QComboBox *const m_devicesPopup;
    QLabel *const m_lock;
    KVColorButton *const m_eject;
    KVColorButton *const m_delete;
    QLabel *const m_warnings;
    QLabel *const m_amount;
    QLabel *const m_activity;
    QPushButton *const m_selectNew;
    QPushButton *const m_selectTodays;
    QPushButton *const m_download;
    IngestGrid *const m_grid;
    QWidget *m_choices = nullptr; // disabled during an import
    std::unique_ptr<IngestAfterwards> m_afterwards;
    std::unique_ptr<IngestOptions> m_options;

    std::unique_ptr<IngestDeviceList> m_devices; // exists while the camera window is open
    IngestDevice::Ref m_device;
    quint32 m_opening = 0; // counts how often a device was opened; each time, files get new IDs
    QDateTime m_opened;
    bool m_isListed = false; // all files are listed, and the device's identity is known
    qsizetype m_copiesGone = 0; // files that were imported, but whose copies are gone
    QPointer<QWidget> m_notice;
    QString m_outcome; // what the last import did, shown when its device is gone
    std::unique_ptr<Batch> m_batch;
    QThreadPool m_worker;
    LatestJob m_lookForCopies;
};

void offerIngestCommands(QObject *owner); // the commands "imageCapture" and "ingestFolder"
