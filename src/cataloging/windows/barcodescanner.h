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

// Catalogues audio CDs that are in no drive: people hold the barcode of the case before a camera, or type its
// number.
class TavBarcodeScanner : public ToolWindow {
public:
    static constexpr Keys keys = {"barcodeScannerFrame"};

    explicit TavBarcodeScanner(std::unique_ptr<FrameSource> cameras = nullptr); // null: the real ones
    ~TavBarcodeScanner() override;

    void foundBarcode(const QString &code); // scanned or typed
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

    QString m_processed; // the code in work; null: none
    QString m_lastCode; // its case may still be before the camera
    QElapsedTimer m_sinceLastCode;
    bool m_isLooking = false; // at a frame; those that come meanwhile are only shown
    LatestJob m_looking, m_lookup; // they end before all that they use
};
