/*
 * Imports files from cameras, cards and folders into a chosen destination. One class serves two
 * shared windows: one lists the connected devices, the other takes a single folder. talkToDevice
 * opens a device, which then reports its files through filesArrived, allFilesListed and similar
 * calls; a job looks for earlier copies and marks the files that have one. downloadButtonHit puts
 * the order into m_batch and copies on a worker thread, until batchEnded cleans up on the main
 * thread. m_batch exists just as long as an import runs, and m_opening tells which listing a late
 * result belongs to.
 */
#include "mediatools/windows/imagecapture.h"

#include "controls/commands/commands.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/displays/transparentnotification.h"
#include "controls/look/tintedicon.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/desktop/workspace.h"
#include "core/feedback/alerts.h"
#include "core/feedback/listedprogress.h"
#include "core/feedback/serverwork.h"
#include "core/text/common.texts.h"
#include "core/text/countedtext.h"
#include "core/text/safetexts.h"
#include "mediatools/ingest/importedcopies.h"
#include "mediatools/ingest/importedfiles.h"
#include "mediatools/ingest/ingestbatch.h"
#include "mediatools/windows/ingest.texts.h"
#include "mediatools/windows/ingestafterwards.h"
#include "mediatools/windows/ingestgrid.h"
#include "mediatools/windows/ingestoptions.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QEvent>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <algorithm>

static const Pref<bool> logsDevices{"logImageCaptureInfos"};

// Logs messages about devices, to help find out why one misbehaves.
static void logDevice(const QString &event, const QString &name)
{
    if (logsDevices.get())
        TavLog(event + ' ' + name);
}

// A running import, with its entry in the list of running tasks. The bar counts bytes, the number counts
// files. Only the copying thread may update the entry: on the main thread, that would process events, and the
// import could end in the middle of it.
struct TavImageCapture::Batch : Progress {
    // Adds up the sizes at the start, because setDone needs the total for the bar. `opening` is
    // the value of m_opening at that time, which shows later whether the window still has the same
    // listing.
    Batch(const IngestOrder &order, quint32 opening)
        : order(order)
        , opening(opening)
        , row({Text::ImportingFiles(order.device->name())}, ListedProgress::Pause::Impossible)
    {
        for (const IngestFile &file : order.files)
            bytes += file.size;
    }

    bool isCancelled() const override { return row.isCancelled(); }
    void cancel() override { row.cancel(); }
    void setDone(quint64 done) override { row.setBar(done, bytes); }
    // `index` is the number of files done, and so the place of the next one. With 5 files and
    // index 2, the entry names the third file and shows 3 files to go. After the last file, index
    // equals the size and the entry stays as it is.
    void showNext(qsizetype index)
    {
        if (index >= order.files.size())
            return;
        row.setItemName(order.files[index].name);
        row.setNumber(quint64(order.files.size() - index));
        if (const QByteArray thumbnail = thumbnails.value(order.files[index].id); !thumbnail.isEmpty())
            row.setPictureData(thumbnail);
    }

    const IngestOrder order;
    const quint32 opening;
    const WaitingPeople people;
    // Copied from the grid before the import, so that the copying thread needn't touch a widget.
    QHash<quint32, QByteArray> thumbnails;
    // The paths and dates of the copied files, since their IDs change when people close and reopen the
    // window. Until the import has ended, only the copying thread may use this.
    QSet<std::pair<QByteArray, qint64>> copied;
    quint64 bytes = 0;
    ListedProgress row;
};

// The two windows have their own keys for their frame and settings, so choices in one don't change
// those in the other.
TavImageCapture &TavImageCapture::imageCaptureSingleton()
{
    static auto *const window =
        new TavImageCapture({"imageCaptureFrame"}, "icPrefsRecord", Text::ImportFromCameraTitle());
    return *window;
}

TavImageCapture &TavImageCapture::folderImporterSingleton()
{
    static auto *const window =
        new TavImageCapture({"folderImporterFrame"}, "icfiPrefsRecord", Text::ImportFromFolderTitle());
    return *window;
}

TavImageCapture::TavImageCapture(Keys keys, const QString &settings, const QString &title)
    : ToolWindow(keys)
    , m_settings(settings)
    , m_folder(new ElidedLabel)
    , m_devicesTitle(new QLabel(Text::ImportedFrom.withColon()))
    , m_devicesPopup(new QComboBox)
    , m_lock(new QLabel)
    , m_eject(new KVColorButton("MenuEject", Text::EjectDevice()))
    , m_delete(new KVColorButton("MenuTrash", Text::DeleteFromDevice()))
    , m_warnings(new QLabel)
    , m_amount(new QLabel)
    , m_activity(new ElidedLabel)
    , m_selectNew(plainButton(Text::SelectNewFiles(), [this] { selectNewItems(); }))
    , m_selectTodays(plainButton(Text::SelectTodaysFiles(), [this] { selectTodaysItems(); }))
    , m_download(plainButton(Text::ImportFiles(), [this] { downloadButtonHit(); }))
    , m_grid(new IngestGrid)
    , m_afterwards(std::make_unique<IngestAfterwards>(m_settings, *this))
    , m_options(std::make_unique<IngestOptions>(m_settings, [this](const QString &folder) {
        // Already called while m_options is being constructed, so m_afterwards has to be
        // initialized before. The window isn't visible then, and testing that first keeps
        // m_isListed from being read too early.
        m_afterwards->setDestination(folder);
        if (!isVisible() || !m_isListed) // the first call comes before the other members are initialized
            return;
        m_grid->deselectFiles(filesAtDestination());
        markImportedItems();
    }))
{
    setWindowTitle(title);
    std::vector<SettingGroup> groups = m_options->controls();
    groups.push_back(m_afterwards->controls());
    m_choices = settingsPane({groups});
    constexpr int narrowest = 340;
    const int widthOfChoices = std::max(m_choices->minimumSizeHint().width(), narrowest);
    m_choices->setFixedWidth(widthOfChoices);
    auto *scroll = new QScrollArea; // for small screens
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll->setWidget(m_choices);
    // Leaves room for the scroll bar, so that it doesn't cover the choices when it appears.
    scroll->setFixedWidth(widthOfChoices + scroll->verticalScrollBar()->sizeHint().width());
    scroll->setBackgroundRole(QPalette::Window);

    auto *files = new QVBoxLayout;
    files->setSpacing(10);
    files->addLayout(deviceBar());
    // Warnings contain names and paths from the device, which Qt could otherwise take for rich
    // text.
    m_warnings->setTextFormat(Qt::PlainText);
    m_warnings->setWordWrap(true);
    files->addWidget(m_warnings);
    files->addWidget(m_grid, 1);
    files->addLayout(selectionBar());
    auto *choices = new QVBoxLayout;
    choices->addWidget(scroll);
    choices->addWidget(m_download, 0, Qt::AlignRight);
    auto *across = new QHBoxLayout(this);
    across->setContentsMargins(windowMargins);
    across->setSpacing(betweenColumns);
    across->addLayout(files, 1);
    across->addLayout(choices);
    resize(QSize(1080, 700).boundedTo(screen()->availableSize() * 0.9));

    m_grid->selectionHasChanged = [this] { updateAmountAndSelection(); };
    m_grid->deletePressed = [this] { deleteItems(); };
    m_grid->selectAllPressed = [this] { selectFiles([](const IngestFile &) { return true; }); };
    // `activated` comes from people's choices, not from changes in updateDevicePopup. The item
    // data is the index in the list of devices, which differs from the place in the menu if a
    // device was skipped.
    connect(m_devicesPopup, &QComboBox::activated, this, [this](int place) {
        talkToDevice(m_devices->devices().value(m_devicesPopup->itemData(place).toInt()));
    });
    connect(m_eject, &QToolButton::clicked, this, [this] { eject(); });
    connect(m_delete, &QToolButton::clicked, this, [this] { deleteItems(); });
    setDialogButtons(m_download, nullptr);
    talkToDevice(nullptr);
}

QBoxLayout *TavImageCapture::deviceBar()
{
    constexpr int iconSide = 16;
    m_devicesTitle->setBuddy(m_devicesPopup);
    m_devicesPopup->setAccessibleName(Text::CameraOrCard());
    m_devicesPopup->setMinimumWidth(14 * fontMetrics().horizontalAdvance('0'));
    m_devicesPopup->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    m_lock->setPixmap(tintedIcon("lock").pixmap(iconSide));
    m_lock->setToolTip(Text::NothingCanBeDeletedHere());
    m_lock->setAccessibleName(Text::NothingCanBeDeletedHere());
    auto *bar = new QHBoxLayout;
    bar->setSpacing(8);
    bar->addWidget(m_devicesTitle);
    bar->addWidget(m_devicesPopup);
    bar->addWidget(m_folder, 1);
    bar->addWidget(m_lock);
    bar->addWidget(m_eject);
    bar->addStretch();
    bar->addWidget(m_selectNew);
    bar->addWidget(m_selectTodays);
    return bar;
}

QBoxLayout *TavImageCapture::selectionBar()
{
    // Hidden buttons keep their space, so the bars don't jump when the selection or the device
    // changes.
    QSizePolicy keepsItsPlace = m_delete->sizePolicy();
    keepsItsPlace.setRetainSizeWhenHidden(true);
    for (KVColorButton *button : {m_delete, m_eject})
        button->setSizePolicy(keepsItsPlace);
    m_activity->setForegroundRole(QPalette::PlaceholderText);
    auto *bar = new QHBoxLayout;
    bar->setSpacing(12);
    bar->addWidget(m_grid->sizeSlider());
    bar->addWidget(m_amount);
    bar->addWidget(m_activity, 1);
    bar->addWidget(m_delete);
    return bar;
}

void TavImageCapture::showImageCaptureWindow()
{
    m_folder->hide();
    if (!m_devices)
        m_devices = std::make_unique<IngestDeviceList>([this] { updateDevicePopup(); });
    m_afterwards->showCatalog();
    showGUI();
    m_grid->setFocus();
}

void TavImageCapture::startFolderIngest()
{
    if (isVisible())
        return showGUI();
    showFolderIngestForPath(askForFolder(nullptr, Text::FolderToImportFromPrompt(), Text::Choose()));
}

void TavImageCapture::showFolderIngestForPath(const QString &folder)
{
    if (folder.isEmpty() || isVisible())
        return folder.isEmpty() ? void() : showGUI();
    m_devicesTitle->hide();
    m_devicesPopup->hide();
    m_folder->setText(folder);
    m_afterwards->showCatalog();
    showGUI();
    m_grid->setFocus();
    talkToDevice(folderDevice(folder));
}

// While another window was active, people may have changed presets or deleted copies.
void TavImageCapture::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) {
        m_options->showPresets();
        markImportedItems();
    }
    ToolWindow::changeEvent(event);
}

// Closes the device but doesn't cancel a running import, which has its own reference to the device
// in m_batch. m_devices is null until the window is shown again.
void TavImageCapture::closeEvent(QCloseEvent *event)
{
    ToolWindow::closeEvent(event);
    m_devices.reset();
    talkToDevice(nullptr);
}

// Stop copying first, because unfinished copies have hidden names and would otherwise stay behind.
void TavImageCapture::appWillTerminate()
{
    constexpr int longestWait = 5000; // in milliseconds; a camera may hang
    if (m_batch)
        m_batch->cancel();
    m_worker.waitForDone(longestWait);
}

void TavImageCapture::databaseLoaded()
{
    m_afterwards->showCatalog();
}

// Fills the menu again after the list of devices has changed. The device in use is selected again
// if it is still there; otherwise, the first entry becomes current, as Qt does when an empty combo
// box gets an item. talkToDevice returns at once for the device in use, so its listing goes on
// undisturbed.
void TavImageCapture::updateDevicePopup()
{
    const QList<IngestDevice::Ref> &devices = m_devices->devices();
    hideNotice();
    m_devicesPopup->clear();
    for (qsizetype index = 0; index < devices.size(); ++index) {
        const IngestDevice::Ref &device = devices[index];
        if (device->name().startsWith("LOC:", Qt::CaseInsensitive)) // this one belongs to the system
            continue;
        const bool isCard = device->kind() == IngestDevice::Kind::Card;
        // Stores the index in the list: if the first of three devices is skipped, the second
        // stands at place 0 with the data 1.
        m_devicesPopup->addItem(
            tintedIcon(isCard ? "MemoryCard" : "ToolbarButtonImageCapture"), device->name(), int(index));
        if (device == m_device)
            m_devicesPopup->setCurrentIndex(m_devicesPopup->count() - 1);
    }
    m_devicesPopup->setEnabled(m_devicesPopup->count() > 0);
    if (m_devicesPopup->count() == 0) {
        // talkToDevice clears m_outcome, so keep it here. After an import from a device that is
        // now gone, people see the number of imported files rather than a message that there is no
        // camera.
        const QString outcome = m_outcome;
        talkToDevice(nullptr);
        showNotice(outcome.isNull() ? Text::NoCamera() : outcome);
    } else {
        talkToDevice(devices.value(m_devicesPopup->currentData().toInt()));
    }
}

// Closes the current device and opens another one, or none if null. The window is reset in
// between, so that nothing of the old listing remains.
void TavImageCapture::talkToDevice(const IngestDevice::Ref &device)
{
    if (device && device == m_device)
        return;
    if (m_device)
        m_device->close();
    hideNotice();
    m_outcome.clear();
    m_device = device;
    // Marks that an import still sends for the old listing carry the old number and are then
    // ignored, because the same ID could mean another file now.
    ++m_opening;
    m_opened = civilFromUnixTime(QDateTime::currentSecsSinceEpoch());
    m_isListed = false;
    m_copiesGone = 0;
    // An answer for the old device would mark files by IDs that no longer apply.
    m_lookForCopies.stop();
    m_grid->setDevice(device);
    m_options->setExample(nullptr, {});
    m_lock->setVisible(device && device->isLocked());
    m_eject->setVisible(device && device->canEject());
    m_afterwards->setCanEject(device && device->canEject());
    m_activity->setText(device ? Text::ReadingFiles() : QString());
    updateAmountAndSelection();
    if (!device)
        return;
    logDevice("opening", device->name());
    // Comes last, so that the window is ready even if the device reports files right away.
    device->open(this);
}

void TavImageCapture::filesArrived(const QList<IngestFile> &files)
{
    logDevice(formatText("didAddItems %i for device:", {files.size()}), m_device->name());
    m_grid->addFiles(files);
    m_options->setExample(m_grid->firstFile(), m_device->name());
    updateAmountAndSelection();
}

void TavImageCapture::allFilesListed()
{
    logDevice("deviceDidBecomeReadyWithCompleteContentCatalog for device:", m_device->name());
    // Set before markImportedItems, which does nothing until the list is complete. beginList comes
    // before selectNewItems, which asks the same record what is new.
    m_isListed = true;
    ImportedFiles::beginList(m_device->identity(), m_grid->allFiles());
    markImportedItems();
    selectNewItems();
}

// Tells how many files of other types were left out, and the most frequent suffixes. With txt, TXT
// and pdf, the counts are 2 for TXT and 1 for PDF.
void TavImageCapture::otherFilesFound(const QStringList &suffixes)
{
    constexpr CountedText others = {Text::OneOtherFileIsNotImported, Text::OtherFilesAreNotImported};
    constexpr qsizetype mostKinds = 4;
    QMap<QString, qsizetype> counts;
    for (const QString &suffix : suffixes)
        ++counts[suffix.toUpper()];
    QStringList kinds = counts.keys();
    // The keys come sorted by name, and a stable sort keeps that order for kinds with equal
    // counts.
    std::ranges::stable_sort(kinds, std::greater(), [&](const QString &kind) { return counts[kind]; });
    kinds.removeAll(QString());
    if (kinds.size() > mostKinds)
        kinds = kinds.first(mostKinds) << "...";
    const QString text = suffixes.isEmpty() ? QString() : others(suffixes.size());
    m_activity->setText(kinds.isEmpty() ? text : Text::OtherFilesAndKinds(text, kinds.join(", ")));
}

void TavImageCapture::filesRemoved(const QList<quint32> &ids)
{
    logDevice("didRemoveItems for device:", m_device->name());
    m_grid->removeFiles(ids);
    markImportedItems();
    m_options->setExample(m_grid->firstFile(), m_device->name());
    updateAmountAndSelection();
}

void TavImageCapture::thumbnailArrived(quint32 id, const QByteArray &jpeg)
{
    m_grid->setThumbnail(id, jpeg);
}

void TavImageCapture::deviceHasTrouble(const QString &message)
{
    m_activity->clear();
    showNotice(message);
}

namespace {
struct FoundCopies {
    QSet<quint32> files; // the IDs of those that have a copy
    qsizetype gone = 0; // the number of files that were imported, but whose copies are gone
};
}

// Looks for every copy on its disk, which may be slow, so don't call this on the main thread. Earlier copies
// at the destination have none, even if they were copied again.
static FoundCopies copiesOf(const QList<IngestFile> &files, const IngestDevice::Ref &device,
    const std::function<bool(const IngestFile &)> &isAtDestination, const std::function<bool()> &isWanted)
{
    const ImportedFiles imported = ImportedFiles::of(device->identity());
    const ImportedCopies copies(device);
    FoundCopies found;
    for (const IngestFile &file : files) {
        // The result is incomplete after this; deleteItems checks for cancelling itself and drops
        // it.
        if (!isWanted())
            break;
        if (!imported.contains(file) || isAtDestination(file))
            continue;
        if (copies.find(file).state == ImportedCopies::State::Missing)
            ++found.gone;
        else
            found.files.insert(file.id);
    }
    return found;
}

// Only files whose copy still exists get a mark, because people erase cards that show nothing else.
void TavImageCapture::markImportedItems()
{
    if (!m_isListed)
        return;
    // The job works on copies of the files, the device and the test, because people may change the
    // window meanwhile. The widgets are changed in the returned function.
    m_lookForCopies.start(
        [this, files = m_grid->allFiles(), device = m_device, isAtDestination = filesAtDestination()](
            const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
            return [this, found = copiesOf(files, device, isAtDestination, isWanted)] {
                m_copiesGone = found.gone;
                // setCopied decides about the whole grid and would take marks away from files
                // copied after the job began, so an import in progress just adds marks.
                if (isBusy()) // more copies may have arrived since
                    std::ranges::for_each(found.files, [this](quint32 id) { m_grid->markAsCopied(id); });
                else
                    m_grid->setCopied([&](const IngestFile &file) { return found.files.contains(file.id); });
                showWarnings();
            };
        });
}

std::function<bool(const IngestFile &)> TavImageCapture::filesAtDestination() const
{
    return m_options->filesAtDestination(m_device->folder());
}

// Earlier copies that are already at the destination would only be copied again.
void TavImageCapture::selectFiles(const std::function<bool(const IngestFile &)> &which)
{
    const auto isAtDestination = filesAtDestination();
    m_grid->selectFiles([&](const IngestFile &file) { return which(file) && !isAtDestination(file); });
}

void TavImageCapture::selectNewItems()
{
    const ImportedFiles imported = ImportedFiles::of(m_device->identity());
    selectFiles([&](const IngestFile &file) { return imported.isNew(file); });
}

void TavImageCapture::selectTodaysItems()
{
    const QDate today = QDate::currentDate();
    selectFiles([&](const IngestFile &file) { return file.bestDate().date() == today; });
}

void TavImageCapture::updateAmountAndSelection()
{
    const int files = m_grid->itemCount(), selected = m_grid->selectionIndexes().count();
    const QString amount =
        files == 1 ? Text::FileAndSelected(selected) : Text::FilesAndSelected(files, selected);
    m_amount->setText(m_device ? amount : QString());
    // One import at a time for each window, whichever device it shows.
    m_download->setEnabled(selected > 0 && !m_batch);
    // Without a device the grid is empty, so testing the selection first keeps a null m_device
    // from being used. Files on a device other than the one being imported can still be deleted
    // during an import.
    m_delete->setVisible(selected > 0 && !m_device->isLocked() && !isBusy());
    m_eject->setEnabled(!isBusy());
    // New files can be judged once the list is complete, but today's files can be selected while
    // it still grows.
    m_selectNew->setEnabled(files > 0 && m_isListed);
    m_selectTodays->setEnabled(files > 0);
    showWarnings();
}

static QString partsThatAreUnread(const QStringList &unread)
{
    constexpr qsizetype mostLines = 6;
    QStringList lines = unread;
    // Gives one line to the rest: of 9 parts, the first 5 are shown and the last line says that 9
    // - 6 + 1 = 4 more are unread.
    if (lines.size() > mostLines)
        lines = lines.first(mostLines - 1) << Text::AndMoreUnread(lines.size() - mostLines + 1);
    return lines.join('\n');
}

// Rebuilds the text from the unread parts and m_copiesGone, and hides the label if there is
// neither, so callers must set these first.
void TavImageCapture::showWarnings()
{
    QStringList warnings;
    if (const QStringList unread = m_device ? m_device->unread() : QStringList(); !unread.isEmpty())
        warnings << Text::DeviceWasReadInPart(m_device->name()) << partsThatAreUnread(unread);
    if (m_copiesGone > 0)
        warnings << CountedText{Text::OneCopyIsGone, Text::CopiesAreGone}(m_copiesGone);
    m_warnings->setVisible(!warnings.isEmpty());
    m_warnings->setText(shownSentence(warnings.join('\n')));
}

// Looks for copies of the selected files and asks people before it deletes anything. The window
// may show another device by the time they answer, so the device is held in a local variable and
// compared with m_device at the end.
void TavImageCapture::deleteItems()
{
    const QList<IngestFile> files = m_grid->selectedFiles();
    if (files.isEmpty() || m_device->isLocked() || isBusy())
        return;
    const IngestDevice::Ref device = m_device;
    const QString name = device->name(), file = files.first().name;
    const bool isOne = files.size() == 1;
    const auto found = std::make_shared<FoundCopies>();
    const auto look = [=, isListed = m_isListed, isAtDestination = filesAtDestination()](Progress &progress) {
        // Before the list is complete, files count as having no copy, so the warning is rather too
        // strong than missing.
        if (isListed)
            *found = copiesOf(files, device, isAtDestination, [&] { return !progress.isCancelled(); });
        return progress.isCancelled() ? Result::Cancelled : Result::Ok;
    };
    if (lookBehindPanel({.title = Text::Delete()}, look) != Result::Ok)
        return;
    const qsizetype onlyHere = files.size() - found->files.size();
    const QString warning = onlyHere == 0 ? QString()
        : isOne                           ? Text::FileHasNoCopy()
                : CountedText{Text::OneFileHasNoCopy, Text::FilesHaveNoCopies}(onlyHere);
    // Files from a folder go to the trash, from which people can restore them; on other devices
    // they are gone for good, so the question has high stakes.
    const bool isMeant = device->kind() == IngestDevice::Kind::Folder
        ? confirm(isOne ? Text::TrashFileQuestion(file) : Text::TrashFilesQuestion(files.size()), warning,
            Text::MoveFilesToTrash)
        : confirm(
            isOne ? Text::DeleteFileQuestion(file, name) : Text::DeleteFilesQuestion(files.size(), name),
            QString(warning + ' ' + Text::DeletedForGood()).trimmed(), Text::Delete, Stakes::High);
    if (isMeant && device == m_device)
        device->deleteFiles(files);
}

void TavImageCapture::eject()
{
    m_activity->setText(Text::EjectingDevice());
    m_device->eject();
}

// Compares names, because the same card is a new object after people close and reopen the window.
bool TavImageCapture::isBusy() const
{
    // The folder is compared as well, so two cards with the same name in different places aren't
    // confused.
    if (!m_batch || !m_device)
        return false;
    const IngestDevice &source = *m_batch->order.device;
    return source.kind() == m_device->kind() && source.name() == m_device->name()
        && source.folder() == m_device->folder();
}

void TavImageCapture::showNotice(const QString &text)
{
    m_notice = TavTransparentNotification::showTransparentNotification(text, m_grid, 0);
}

void TavImageCapture::hideNotice()
{
    if (m_notice) // otherwise, the notification isn't ours
        TavTransparentNotification::hideTransparentNotificationNow();
}

void TavImageCapture::downloadButtonHit()
{
    const std::optional<IngestOrder> chosen = m_options->order();
    if (!chosen)
        return;
    IngestOrder order = *chosen;
    order.device = m_device;
    order.listed = m_opened;
    order.files = m_grid->selectedFiles();
    // From the oldest to the newest, so that they are numbered that way. Photos of the same second keep the
    // order of their names.
    std::ranges::stable_sort(order.files, {}, &IngestFile::bestDate);
    // The button is disabled in these cases, but m_batch must not be replaced while the worker
    // uses it.
    if (order.files.isEmpty() || m_batch)
        return;
    m_batch = std::make_unique<Batch>(order, m_opening);
    for (const IngestFile &file : order.files)
        m_batch->thumbnails.insert(file.id, m_grid->thumbnail(file.id));
    m_choices->setEnabled(false);
    updateAmountAndSelection();
    // The reference stays valid, because m_batch is reset in batchEnded, which is called after the
    // copying has ended. The grid is changed on the main thread, through onMain.
    m_worker.start([this, &batch = *m_batch] {
        qsizetype done = 0;
        batch.showNext(done);
        const IngestReport report = ingest(batch.order, batch, [&](const IngestFile &file) {
            batch.showNext(++done);
            batch.copied.insert({file.path, file.modified});
            const auto mark = [this, id = file.id, opening = batch.opening] {
                if (opening == m_opening)
                    m_grid->markAsCopied(id);
            };
            RunLoop::onMain(mark, false);
        });
        RunLoop::onMain([this, report] { batchEnded(report); }, false);
    });
}

// Returns a function, because by then the window may show another device or be closed.
std::function<void()> TavImageCapture::ejectionOf(const IngestDevice::Ref &device)
{
    if (!device->canEject())
        return {};
    // If the window still shows the device, ejecting goes through it; if not, the folder is
    // ejected in the background, provided that the device is still there.
    return [this, device] { // called after questions to people, when things may have changed
        if (device == m_device)
            eject();
        else if (device->isThere())
            VXWorkspace::ejectInBackground(device->folder(), true);
    };
}

// Shows at most one message, with the most important trouble first. Says nothing about files that weren't
// copied because people pressed Stop.
static void tellOfTrouble(const IngestReport &report, const QString &device)
{
    constexpr CountedText files = {Text::OneFileWasNotImported, Text::FilesWereNotImported};
    constexpr CountedText copies = {Text::OneCopyWasNotChanged, Text::CopiesWereNotChanged};
    QList<std::pair<QString, QString>> troubles;
    if (!report.reason.isNull())
        troubles << std::pair(files(report.missing), report.reason);
    if (!report.unread.isEmpty() && report.result != Result::Cancelled)
        troubles << std::pair(Text::DeviceWasReadInPart(device), partsThatAreUnread(report.unread));
    if (report.unchanged > 0)
        troubles << std::pair(copies(report.unchanged), report.whyUnchanged);
    if (troubles.isEmpty())
        return;
    // The first trouble becomes the message and its reason the first paragraph below. If 2 files
    // are missing and 1 copy wasn't changed, the message is about the 2 files, and the copy
    // follows with its own reason.
    const auto [message, information] = troubles.takeFirst();
    QStringList more = {information};
    for (const auto &[what, why] : std::as_const(troubles))
        more << what + '\n' + why;
    displayMessageAndInformation(message, more.join("\n\n"));
}

void TavImageCapture::batchEnded(const IngestReport &report)
{
    // Copies of what is needed below, since m_batch is reset on the way.
    const IngestDevice::Ref device = m_batch->order.device;
    const WaitingPeople people = m_batch->people;
    // With 50 files of which 3 are missing, m_outcome speaks of 47. updateDevicePopup shows it
    // when the last device has gone.
    if (const qsizetype imported = m_batch->order.files.size() - report.missing; isVisible() && imported > 0)
        m_outcome = CountedText{Text::OneFileWasImported, Text::FilesWereImported}(imported);
    // Files that are still missing stay selected, so that the next import copies only those.
    m_grid->deselectFiles([this](const IngestFile &file) {
        return m_batch->copied.contains({file.path, file.modified});
    });
    // Has to come before markImportedItems and updateAmountAndSelection: isBusy is false from here
    // on, so that marks are replaced as a whole and the import button can be enabled again.
    m_batch.reset();
    m_choices->setEnabled(true);
    markImportedItems();
    if (!report.nextStartNumber.isNull())
        m_options->setStartNumber(report.nextStartNumber);
    // The steps afterwards run if the import went through and left a last file; cancelling or an
    // error skips them.
    if (report.result == Result::Ok && !report.lastFile.isNull())
        m_afterwards->run(report.lastFile, report.isComplete(), people, ejectionOf(device));
    updateAmountAndSelection();
    // Comes last, so that the window is up to date before a message appears.
    tellOfTrouble(report, device->name());
}

// The windows are created when their command is first used, not when the commands are offered.
void offerIngestCommands(QObject *owner)
{
    Commands::offer(
        owner, "imageCapture", [] { TavImageCapture::imageCaptureSingleton().showImageCaptureWindow(); });
    Commands::offer(
        owner, "ingestFolder", [] { TavImageCapture::folderImporterSingleton().startFolderIngest(); });
}
