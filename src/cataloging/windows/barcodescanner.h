#pragma once

#include "cataloging/discs/discservices.h"
#include "cataloging/windows/framesource.h"
#include "controls/dialogs/toolwindow.h"
#include "core/base/latestjob.h"

#include <QElapsedTimer>
#include <memory>

class ElidedLabel;
class FramePicture;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QSRFolderMenuController;
class QStackedWidget;

// Catalogs audio CDs without a drive: people hold the barcode on the case up to the camera, or type its
// number.
class TavBarcodeScanner : public ToolWindow {
public:
    static constexpr Keys keys = {"barcodeScannerFrame"};

    explicit TavBarcodeScanner(std::unique_ptr<FrameSource> cameras = nullptr); // null: the real cameras
    ~TavBarcodeScanner() override;

    void foundBarcode(const QString &code); // from the camera or typed
    void newStatus(const QString &text);
    void diskNameFound(const QString &name);

protected:
    void databaseWillLoad() override;
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    QWidget *scanPage();
    QWidget *processingPage();
    QWidget *choices();
    void startCapture();
    void lookAt(const QImage &frame);
    void seenInCamera(const QString &code, const QImage &picture);
    void searchButtonHit();
    void finish(const ReleaseOfBarcode &release);
    void doneProcessing();

    std::unique_ptr<FrameSource> m_cameras;
    QComboBox *const m_devices;
    QComboBox *const m_label;
    QSRFolderMenuController *const m_folder;
    QLineEdit *const m_number;
    FramePicture *const m_frame;
    QLabel *const m_barcode;
    QLabel *const m_code;
    ElidedLabel *const m_diskName;
    QLabel *const m_status;
    QPushButton *m_search;
    QStackedWidget *const m_pages;

    QString m_processed; // the code that is being looked up, or null
    QString m_lastCode; // its case may still be in front of the camera
    QElapsedTimer m_sinceLastCode;
    bool m_isLooking = false; // true while a frame is being searched; others are only shown
    LatestJob m_looking, m_lookup; // last, so that they end before the members they use
};
