/*
 * Turns the barcode on a CD case into new catalogs. Camera frames pass from startCapture() to
 * lookAt(), which searches them for a code; a code that was seen and a number that was typed both
 * end in foundBarcode(). This stops the camera and starts the lookup, whose answer goes to
 * finish() and then doneProcessing(), which starts the camera again. m_processed holds the state
 * they share: while it isn't null a lookup is running, and new frames, codes and searches are
 * refused.
 */
#include "cataloging/windows/barcodescanner.h"

#include "cataloging/cataloging.texts.h"
#include "cataloging/discs/discprefs.h"
#include "cataloging/releases.h"
#include "cataloging/windows/foldermenu.h"
#include "cataloging/windows/windows.texts.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/appearance.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/elidedlabel.h"
#include "core/barcodes/barcode.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/progress.h"
#include "core/feedback/sounds.h"
#include "core/files/bundledfile.h"
#include "core/text/strings.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDir>
#include <QLabel>
#include <QLibrary>
#include <QLineEdit>
#include <QPainter>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QStackedWidget>

// Shows the camera picture, or a text if there is none.
class FramePicture : public QWidget {
public:
    FramePicture()
    {
        constexpr int least = 240;
        setMinimumHeight(least);
        setAccessibleName(Text::CameraPicture());
    }
    // Hides QWidget::show() for calls through this type, so showing the widget itself from here
    // needs the qualified name.
    void show(const QImage &frame)
    {
        m_frame = frame;
        update();
    }
    // The null image is what makes paintEvent() draw the sentence. The next real frame takes its
    // place.
    void say(const QString &sentence)
    {
        m_sentence = sentence;
        setAccessibleDescription(sentence);
        show(QImage());
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), KVAppearance::singleton().secondaryBackgroundColor());
        if (m_frame.isNull()) {
            constexpr int air = 30;
            painter.setPen(KVAppearance::singleton().textColor());
            painter.drawText(
                rect().adjusted(air, air, -air, -air), int(Qt::AlignCenter) | Qt::TextWordWrap, m_sentence);
            return;
        }
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        // Fills the whole widget and cuts off what sticks out. A frame of 640 x 480 in a widget of
        // 400 x 240 is scaled by 0.625 to 400 x 300, and centering puts its top at -30, so 30
        // pixels are lost above and below.
        QRectF target({}, QSizeF(m_frame.size()).scaled(size(), Qt::KeepAspectRatioByExpanding));
        target.moveCenter(QRectF(rect()).center());
        painter.drawImage(target, m_frame);
    }

private:
    QImage m_frame;
    QString m_sentence;
};

namespace {
// Loads the camera library at run time, so the program itself starts without Qt Multimedia. The
// result is null if the library or its function can't be found, and callers have to check for
// that. They own the result.
std::unique_ptr<FrameSource> camerasOfComputer()
{
    static QLibrary module(bundledFilePath("tavrolind-camera.so")); // links Qt Multimedia
    const auto open = reinterpret_cast<FrameSource *(*)()>(module.resolve("openCameras"));
    return std::unique_ptr<FrameSource>(open ? open() : nullptr);
}

// Reports the current step to the window, which lives on another thread.
class LookupProgress : public UnseenProgress {
public:
    LookupProgress(QPointer<TavBarcodeScanner> window, const LatestJob::IsWanted &isWanted)
        : m_window(std::move(window))
        , m_isWanted(isWanted)
    {
    }
    bool isCancelled() const override { return !m_isWanted(); }
    void setCaption(const QString &text) override { tell(&TavBarcodeScanner::newStatus, text); }

private:
    void showItemName(const QString &name, Shown) override { tell(&TavBarcodeScanner::diskNameFound, name); }
    // Sends either report to the main thread. The pointer is tested there and not here, because
    // the window can be deleted between the two moments.
    void tell(void (TavBarcodeScanner::*what)(const QString &), const QString &text) const
    {
        RunLoop::onMain(
            [window = m_window, what, text] {
                if (window)
                    (window->*what)(text);
            },
            false);
    }

    const QPointer<TavBarcodeScanner> m_window;
    // Only a reference: this object must not outlive the function it was given. It is a local
    // variable of the lookup for that reason.
    const LatestJob::IsWanted &m_isWanted;
};

// Also true if there is no camera device at all, as all_of() is true for an empty list. So
// startCapture() blames permissions only if a device exists that can't be read. Device files are
// listed only with QDir::System.
bool mayUseCameras()
{
    const QFileInfoList cameras = QDir("/dev").entryInfoList({"video*"}, QDir::System);
    return std::ranges::all_of(cameras, &QFileInfo::isReadable);
}

// Makes "0 12345-67890 5" into "012345678905". A text without digits gives an empty string, which
// foundBarcode() ignores.
QString digitsOf(const QString &text)
{
    return withPlainDigits(text).removeIf([](QChar letter) { return letter < '0' || letter > '9'; });
}
}

TavBarcodeScanner::TavBarcodeScanner(std::unique_ptr<FrameSource> cameras)
    : ToolWindow(keys)
    , m_cameras(std::move(cameras))
    , m_devices(new QComboBox)
    , m_label(new QComboBox)
    , m_folder(new QSRFolderMenuController)
    , m_number(new QLineEdit)
    , m_frame(new FramePicture)
    , m_barcode(new QLabel)
    , m_code(new QLabel)
    , m_diskName(new ElidedLabel)
    , m_status(new QLabel)
    , m_pages(new QStackedWidget)
{
    setWindowTitle(Text::ScanBarcodesTitle());
    // The order sets the page numbers: foundBarcode() switches to 1 and doneProcessing() back to
    // 0.
    m_pages->addWidget(scanPage());
    m_pages->addWidget(processingPage());
    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    // In a vertical layout a strut sets the least width, here that of 56 digits. People can't
    // resize the window, because its size is fixed to what the layout asks for.
    column->addStrut(56 * fontMetrics().horizontalAdvance('0'));
    column->addLayout(
        dialogHeading(tintedIcon("DiskIconCD"), Text::CatalogDiscsByBarcode(), Text::HowToScanBarcodes()));
    column->addWidget(m_pages);
    column->addWidget(choices());
    column->addLayout(buttonLine({}, {plainButton(Text::BatchDone(), [this] { close(); })}));
}

// The camera's callback uses this window, so the camera has to stop before the members are
// destroyed.
TavBarcodeScanner::~TavBarcodeScanner()
{
    if (m_cameras)
        m_cameras->stop();
}

QWidget *TavBarcodeScanner::scanPage()
{
    auto *page = new QWidget;
    auto *column = new QVBoxLayout(page);
    column->setContentsMargins({});
    column->addWidget(m_frame);
    return page;
}

QWidget *TavBarcodeScanner::processingPage()
{
    auto *page = new QWidget;
    auto *progress = new QProgressBar;
    // An empty range shows a busy bar, as nobody knows how long a lookup takes.
    progress->setRange(0, 0);
    progress->setTextVisible(false);
    auto *column = new QVBoxLayout(page);
    column->setContentsMargins({});
    column->addStretch();
    for (QLabel *label : std::initializer_list<QLabel *>{m_barcode, m_code, m_diskName, m_status}) {
        label->setAlignment(Qt::AlignCenter);
        column->addWidget(label);
    }
    m_diskName->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // keeps the window's width
    column->addWidget(progress);
    column->addWidget(plainButton(Text::Cancel(),
                          [this] {
                              // Stopping comes first. If the lookup went on after doneProcessing()
                              // has cleared m_processed, its finish() could still catalog a disc
                              // that people have cancelled.
                              m_lookup.stop();
                              doneProcessing();
                              m_number->setFocus();
                          }),
        0, Qt::AlignCenter);
    column->addStretch();
    return page;
}

QWidget *TavBarcodeScanner::choices()
{
    setupLabelMenuForButton(m_label);
    m_search = plainButton(Text::SearchForNumber(), [this] { searchButtonHit(); });
    m_search->setEnabled(false);
    connect(m_number, &QLineEdit::textChanged, this, [this](const QString &text) {
        m_search->setEnabled(!digitsOf(text).isEmpty() && m_processed.isNull());
    });
    // Return gets here even while the button is disabled; foundBarcode() itself refuses empty
    // numbers and a second lookup.
    connect(m_number, &QLineEdit::returnPressed, this, [this] { searchButtonHit(); });
    connect(m_devices, &QComboBox::activated, this, [this] { startCapture(); });
    m_number->setAccessibleName(Text::NumberOfBarcode());
    QWidget *number = sideBySide({m_number, m_search});
    for (QWidget *control : std::initializer_list<QWidget *>{m_devices, number, m_folder, m_label})
        control->setFixedWidth(38 * fontMetrics().horizontalAdvance('0'));
    return settingsPane({{
        {Text::BarcodeOfCase,
            {
                SettingRow::titled(Text::Camera(), m_devices),
                SettingRow::titled(Text::NumberOfBarcode(), number),
            }},
        {Text::NewCatalogs,
            {
                SettingRow::titled(Text::CatalogFolderToFill(), m_folder),
                SettingRow::titled(Text::Label(), m_label),
                SettingRow::checkBox(Text::LoadCoverPictures, Prefs::loadDiscCovers),
            }},
    }});
}

void TavBarcodeScanner::showEvent(QShowEvent *event)
{
    ToolWindow::showEvent(event);
    if (!m_cameras)
        m_cameras = camerasOfComputer();
    const QStringList names = m_cameras ? m_cameras->cameras() : QStringList();
    // Filled only while empty, so the chosen camera stays chosen when the window is hidden and
    // shown again. Filling the list doesn't emit activated(), so capture has to be started below.
    if (m_devices->count() == 0)
        m_devices->addItems(names);
    m_devices->setEnabled(!names.isEmpty());
    m_number->setFocus();
    if (m_processed.isNull())
        startCapture();
}

// Hiding stops the camera but not a running lookup. Its finish() still stores the catalog, and
// doneProcessing() leaves the camera off until the window is shown.
void TavBarcodeScanner::hideEvent(QHideEvent *event)
{
    if (m_cameras)
        m_cameras->stop();
    m_folder->selectedFolderID(); // so that it remembers the folder
    ToolWindow::hideEvent(event);
}

void TavBarcodeScanner::startCapture()
{
    // Otherwise the picture of the previous case would appear beside a number that is typed next.
    m_barcode->clear();
    // Covers a missing m_cameras too, because the list gets its names only from there. Below this
    // block m_cameras is never null.
    if (m_devices->count() == 0) {
        const QString reason = mayUseCameras() ? Text::NoCamera() : Text::CameraNotAllowed();
        m_frame->say(reason + ' ' + Text::TypeTheNumber());
        TavLog(reason);
        return;
    }
    m_frame->say(Text::CameraStarts());
    m_cameras->start(m_devices->currentIndex(), [this](const QImage &frame) {
        m_frame->show(frame);
        lookAt(frame);
    });
}

// Searches one frame at a time. Frames that come meanwhile are shown but not searched, so they
// can't pile up if searching is slower than the camera.
void TavBarcodeScanner::lookAt(const QImage &frame)
{
    if (m_isLooking || !m_processed.isNull())
        return;
    m_isLooking = true;
    m_looking.start([this, frame](const LatestJob::IsWanted &) -> LatestJob::Answer {
        const std::optional<ProductCode> found = findProductCode(frame);
        const QImage picture = found ? frame.copy(found->place) : QImage();
        // The search leaves the members alone; only this answer changes them. It clears
        // m_isLooking even if nothing was found, or no further frame would be searched.
        return [this, found, picture] {
            m_isLooking = false;
            if (found)
                seenInCamera(found->digits, picture);
        };
    });
}

// The case that was just cataloged stays in front of the camera for a while.
void TavBarcodeScanner::seenInCamera(const QString &code, const QImage &picture)
{
    constexpr qint64 untilItCountsAgain = 2000;
    // Each sighting restarts the clock, so the time counts from when the code was last seen. With
    // sightings at 0, 1.5 and 3 seconds only the first counts; the same code counts again if the
    // next one comes at 5 seconds or later.
    const bool isLast =
        code == m_lastCode && m_sinceLastCode.isValid() && m_sinceLastCode.elapsed() < untilItCountsAgain;
    m_lastCode = code;
    m_sinceLastCode.start();
    // A search that began before the window was hidden can still answer afterwards.
    if (isLast || !m_processed.isNull() || !isVisible())
        return;
    constexpr QSize largest(320, 120);
    m_barcode->setPixmap(
        QPixmap::fromImage(picture.scaled(largest, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
    foundBarcode(code);
}

void TavBarcodeScanner::searchButtonHit()
{
    foundBarcode(digitsOf(m_number->text()));
}

void TavBarcodeScanner::foundBarcode(const QString &scanned)
{
    constexpr qsizetype ean = 13;
    if (!m_processed.isNull() || scanned.isEmpty())
        return;
    raise();
    // A 12-digit UPC is often read as an EAN with a zero in front. "0012345678905" becomes
    // "012345678905", so scanning and typing the short form look up the same code.
    const bool isUPC = scanned.size() == ean && scanned.startsWith('0');
    m_processed = isUPC ? scanned.sliced(1) : scanned;
    if (m_cameras)
        m_cameras->stop();
    m_number->setText(m_processed);
    m_code->setText(m_processed);
    m_diskName->clear();
    m_status->clear();
    // Needed although setText() usually disables the button through textChanged(): if exactly this
    // number was typed, the text doesn't change and no signal comes.
    m_search->setEnabled(false);
    m_pages->setCurrentIndex(1);
    // The job gets copies of the code and the setting, since it runs on another thread. There it
    // uses the window only through LookupProgress; "this" is for the answer.
    m_lookup.start(
        [this, window = QPointer(this), code = m_processed, wantsCover = Prefs::loadDiscCovers.get()](
            const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
            LookupProgress progress(window, isWanted);
            const ReleaseOfBarcode release = releaseForBarcode(code, wantsCover, progress);
            return [this, release] { finish(release); };
        });
}

void TavBarcodeScanner::newStatus(const QString &text)
{
    m_status->setText(text);
}

void TavBarcodeScanner::diskNameFound(const QString &name)
{
    m_diskName->setText(name);
}

// m_processed stays set until the end, so no other code is accepted while a message or the
// question about duplicates is open.
void TavBarcodeScanner::finish(const ReleaseOfBarcode &release)
{
    newStatus(Text::StoringNewCatalog());
    catSettingsBlock request;
    request.targetFolderID = m_folder->selectedFolderID();
    request.label = quint16(getLabelValueFromMenu(m_label));
    request.interactive = true;
    request.duplicateMode = DuplicateMode::Ask;
    const QString code = m_processed;
    if (release.result == LookupResult::NoConnection) {
        QApplication::beep();
        displayMessageAndInformation(Text::NoMusicBrainz(), release.error);
    } else if (release.discs.isEmpty()) {
        // Must come before the branches below, which catalog the discs and, for an error, use the
        // first one.
        displayMessage(Text::NoDiscWithBarcode(code));
    } else if (const int error = catalogRelease(release, request); error == 0) {
        ask<Sounds>()->playShortSound();
    } else if (error != Result::Cancelled) {
        ioErrorNameRef(Text::ToMakeCatalog, error, release.discs.first().diskName);
    }
    doneProcessing();
}

void TavBarcodeScanner::doneProcessing()
{
    // Must be null and not just empty, as all the checks use isNull(); with "" the window would
    // stay busy for good.
    m_processed = QString();
    // A lookup can take longer than the two seconds, so they start anew here. Otherwise the case
    // still held up would be looked up again at once.
    m_sinceLastCode.start();
    m_number->clear();
    m_pages->setCurrentIndex(0);
    if (isVisible())
        startCapture();
}

void TavBarcodeScanner::databaseWillLoad()
{
    m_lookup.stop(); // the target folder was in the old database
    // Without a lookup there is nothing to reset, and a number that is half typed stays.
    if (!m_processed.isNull())
        doneProcessing();
}
