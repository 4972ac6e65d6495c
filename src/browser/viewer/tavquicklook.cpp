/*
 * Shows one item at a time in a window of its own and steps through the items of the view it was
 * opened from. display() is the center: it sets the shown item, asks the cache for it and the next
 * ones, puts up a cached picture or the stored thumbnail, and starts the slower checks. Answers
 * come back later through the cache, jobs, timers and notifications, so several of them test
 * m_item, which is null while nothing is shown. Hiding the window resets this state, and
 * showItem() starts it again.
 */
#include "browser/viewer/tavquicklook.h"

#include "browser/viewer/cockpit.h"
#include "browser/viewer/histogram.h"
#include "browser/viewer/viewer.texts.h"
#include "catalog/entries/changecheck.h"
#include "catalog/items/containers.h"
#include "catalog/storage/snapshot.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/displays/zoomview.h"
#include "controls/editors/starrating.h"
#include "controls/look/appearance.h"
#include "controls/look/itemicons.h"
#include "controls/look/itempainting.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/feedback/waitingpeople.h"
#include "core/files/fileengine.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/pref.h"
#include "core/text/safetexts.h"
#include "inspector/commands/vextaldelegate.h"
#include "metadata/writing/xmpplace.h"

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QMenu>
#include <QPointer>
#include <QProgressBar>
#include <QWindow>

static const Pref<bool> showsHistogram{"TQLHisto", true};
static constexpr int margin = 20; // between the panels and the edge

TavQuickLook &TavQuickLook::singleton()
{
    // Becomes null when the window is deleted, so the next call creates a new one instead of
    // returning a dangling reference.
    static QPointer<TavQuickLook> viewer;
    if (!viewer)
        viewer = new TavQuickLook;
    return *viewer;
}

// It has no parent, because commands that the viewer doesn't offer would then run in the parent window.
TavQuickLook::TavQuickLook()
    : m_picture(new KVSuperQLView(this))
    , m_cockpit(new ViewerCockpit(this))
    , m_histogram(new HistogramView(this))
    , m_progress(new QProgressBar(this))
    , m_cache({1, 1})
{
    // Otherwise an open viewer would keep the application running after its last main window has
    // closed.
    setAttribute(Qt::WA_QuitOnClose, false);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_picture);
    m_picture->setAccessibleName(Text::ViewedPicture());
    m_picture->scaleChanged = [this](double) { scaleHasChanged(); };
    m_progress->setRange(0, 0);
    m_progress->setTextVisible(false);
    m_progress->setFixedWidth(160);
    m_progress->hide();
    m_cache.arrived = [this](const ItemRef &item) { pictureArrived(item); };

    prepareTimers();
    connectCockpit();
    offerCommands();
    observeModel();
    prepareAppearance();
}

TavQuickLook::~TavQuickLook() = default;

// These run when people pause.
void TavQuickLook::prepareTimers()
{
    const std::tuple<QTimer &, int, std::function<void()>> timers[] = {
        {m_showProgress, 300, [this] { m_progress->show(); }},
        {m_selectInView, 250, [this] { selectInView(); }}, // the inspector takes longer than a picture
        {m_sizeChange, 100, [this] { wantPictures(m_goesForward); }},
    };
    for (const auto &[timer, milliseconds, call] : timers) {
        // Starting a running timer again restarts its interval. If people step every 100 ms, the
        // selection timer with its 250 ms runs out once, after the last step.
        timer.setSingleShot(true);
        timer.setInterval(milliseconds);
        connect(&timer, &QTimer::timeout, this, call);
    }
}

void TavQuickLook::connectCockpit()
{
    const auto onClick = [this](KVColorButton *button, auto call) {
        connect(button, &QToolButton::clicked, this, call);
    };
    onClick(m_cockpit->previous, [this] { previousItem(); });
    onClick(m_cockpit->next, [this] { nextItem(); });
    onClick(m_cockpit->rotateLeft, [this] { run("rotateLeft"); });
    onClick(m_cockpit->rotateRight, [this] { run("rotateRight"); });
    onClick(m_cockpit->trash, [this] { deleteItem(true); });
    onClick(m_cockpit->histogram, [this](bool isChecked) { showHistogram(isChecked); });
    onClick(m_cockpit->zoomIn, [this] { m_picture->scalePlus(); });
    onClick(m_cockpit->zoomOut, [this] { m_picture->scaleMinus(); });
    onClick(m_cockpit->close, [this] { close(); });
    for (QWidget *control : m_cockpit->findChildren<QWidget *>()) {
        if (!control->isWindow()) // not while a menu is open, since it refers to the picture that is shown
            control->installEventFilter(this);
    }
    m_cockpit->rating->ratingChosen = [this](int stars) { run("setStarRating", stars); };
    QMenu *labels = m_cockpit->label->menu();
    // Filled each time it opens, so the labels refer to the item that is shown at that moment.
    connect(labels, &QMenu::aboutToShow, this, [this, labels] {
        if (m_item)
            hub().prepareLabelsInItemMenu(labels, {m_item});
    });
    m_keys = {
        .toggleQuickLook = [this] { close(); },
        .deleteSelectedItems = [this] { deleteItem(false); },
        .deleteSelectedItemsANDOriginalFiles = [this] { deleteItem(true); },
        .changeRating =
            [this](int stars) {
                run("setStarRating", stars);
                return true;
            },
    };
}

// Commands in the menu act on the item that is shown, and never on the selection in the window behind.
void TavQuickLook::offerCommands()
{
    // Reads m_item when a command runs or is validated, not when it is offered. The commands below
    // capture it by value, since this local variable is gone by then.
    const auto items = [this] { return m_item ? ItemList{m_item} : ItemList(); };
    for (const ItemCommand &command : itemCommands()) {
        const QString name = command.name;
        Commands::offer(
            this, name, [items, name](int tag) { hub().runCommand(name, items(), nullptr, tag); },
            [items, name](int tag) { return hub().validateMenuItem(name, items(), nullptr, tag); });
    }
    for (const bool withOriginal : {false, true}) {
        const QString name = withOriginal ? "deleteFromCatalogANDDisk" : "delete";
        Commands::offer(
            this, name, [this, withOriginal](int) { deleteItem(withOriginal); },
            [items, name](int) { return hub().validateMenuItem(name, items()); });
    }
    Commands::offer(this, "goToNextItem", [this] { nextItem(); });
    Commands::offer(this, "goToPreviousItem", [this] { previousItem(); });
}

// Also true if it was deleted with its folder or in a bulk change, which aren't reported for each item.
static bool isDeleted(const pmrToken &item)
{
    return item.theClass == ItemClass::Item && !ItemReader(item.catID, item.catItemID);
}

void TavQuickLook::observeModel()
{
    Notifications &center = Notifications::center();
    center.observe({Notify::RatingChanged, Notify::LabelChanged, Notify::ItemRenamed, Notify::MetadataChanged,
                       Notify::ItemsMetadataChanged, Notify::LabelsChanged},
        this, [this] { showValues(); });
    const auto isViewed = [this](const pmrToken &catalog) {
        return m_item && catalog.theClass == ItemClass::Catalog && catalog.catID == m_token.catID;
    };
    center.observe(Notify::CatalogWillUpdate, this, [this, isViewed](const pmrToken &catalog) {
        if (isViewed(catalog))
            close();
    });
    // If another computer has updated the catalog, we are told only at the end. The ID may then belong to
    // another file, which must not be selected when the viewer closes.
    for (const auto &name : {Notify::CatalogUpdated, Notify::ItemDeleted}) {
        center.observe(name, this, [this, isViewed](const pmrToken &catalog) {
            if (!isViewed(catalog))
                return;
            // Has to come before close(), which leads to hideEvent() and selectInView(); without
            // an item, the latter selects nothing.
            m_item = nullptr;
            close();
        });
    }
    // A bulk change names no item, so it passes an empty token, and isDeleted() finds out by
    // looking for the shown item in the catalog.
    const auto ifDeleted = [this](const pmrToken &deleted) {
        if (m_item && (sameToken(deleted, m_token) || isDeleted(m_token)))
            RunLoop::after( // later, because the view gets the same notification
                0, this, [this] { showWhatTookItsPlace(); }, RunLoop::During::Always);
    };
    center.observe(Notify::ItemDeleted, this, ifDeleted);
    center.observe(Notify::BulkChangeDone, this, [ifDeleted] { ifDeleted({}); });
    center.observe(Notify::DatabaseWillLoad, this, [this] { close(); });
    center.observe(Notify::AppearanceChanged, this, [this] { prepareAppearance(); });
}

void TavQuickLook::prepareAppearance()
{
    constexpr double opacity = 0.92;
    const KVAppearance &colors = KVAppearance::singleton();
    m_picture->setBackgroundColor(colors.windowBackgroundColor());
    m_cockpit->setBgColor(withAlpha(colors.windowButtonBarBackgroundColor(), opacity));
}

void TavQuickLook::showHistogram(bool show)
{
    showsHistogram.set(show);
    // setChecked() doesn't emit clicked(), so this doesn't call the method again when the button
    // itself was the cause.
    m_cockpit->histogram->setChecked(show);
    m_histogram->setVisible(show);
    // Null while the file isn't decoded yet; the chart then stays empty until showPicture() fills
    // it.
    const PictureCache::Picture *picture = m_item && show ? m_cache.find(*m_item) : nullptr;
    m_histogram->showPicture(picture ? picture->image : QImage());
}

// Ask the window each time, since each folder may be shown in another view.
VextalViewControllerProtocol *TavQuickLook::view() const
{
    return m_window ? m_window->theViewController() : nullptr;
}

// Watches one view at a time: the old connection goes first, so the end of a view that was left no
// longer closes the viewer. The window must have a view controller, because its view is used
// without a test.
void TavQuickLook::followWindow(VextalWindowControllerProtocol *window)
{
    disconnect(m_viewsEnd);
    m_window = window;
    if (!window)
        return;
    m_viewsEnd = connect(view()->actualView(), &QObject::destroyed, this, [this] {
        m_window = nullptr; // it may have been closed, too
        close();
    });
}

// The window is followed first, because displayableItems() reads its view. A container is entered
// and the first picture from position 0 is shown; if there is none, the viewer returns to the
// window it had before. The item must not be null.
void TavQuickLook::showItem(const ItemRef &item, VextalWindowControllerProtocol *window)
{
    VextalWindowControllerProtocol *const before = m_window;
    followWindow(window);
    if (canDisplayItem(*item))
        return display(item);
    if (isContainer(*item))
        enterFolder(item);
    const ItemList displayable = isContainer(*item) ? displayableItems(0, true, 1) : ItemList();
    if (!displayable.isEmpty())
        return display(displayable.first());
    QApplication::beep();
    followWindow(before); // this still refers to the shown item
}

// If the old view were still followed, its destruction would set m_window to null and close the
// viewer. A folder that is already the root isn't entered again.
void TavQuickLook::enterFolder(const ItemRef &folder)
{
    VextalWindowControllerProtocol *window = m_window;
    followWindow(nullptr); // its view may change in a moment
    if (!window->rootItem() || !window->rootItem()->sameItem(*folder))
        window->contentViewItemsDoubleClicked({folder});
    followWindow(window);
}

// Containers pass without a look inside, so showItem() can still find no picture in one and beep.
bool TavQuickLook::canShowItem(const VextalItem &item)
{
    const bool holdsCatalogs = item.isCatalogFolder() || item.itemClass() == ItemClass::Library;
    return canDisplayItem(item) || (isContainer(item) && !holdsCatalogs);
}

bool TavQuickLook::canDisplayItem(const VextalItem &item)
{
    return PictureCache::showsFile(item) || item.hasPhotoThumbnail();
}

// The next items that have a picture, starting at this position in the view and in its order.
ItemList TavQuickLook::displayableItems(int from, bool forward, int count) const
{
    constexpr int farthest = 20'000; // so that people don't wait for the next photo among a million documents
    const ManyItemReads reads;
    ItemList found;
    // From position 10 it looks at 10, 11, 12 and so on, or at 10, 9, 8 if it goes back. A null
    // item marks the end of the view, and a position before the start has to give null as well.
    for (int passed = 0; found.size() < count && passed < farthest; ++passed) {
        const ItemRef item = view()->tavrolindItemAtIndex(from + (forward ? passed : -passed));
        if (!item)
            break;
        if (canDisplayItem(*item))
            found.append(item);
    }
    return found;
}

void TavQuickLook::step(bool forward)
{
    if (!view() || !m_item)
        return;
    // At position 5, the search starts at 6 or at 4. If the item has left the view, its successor
    // has moved up to 5, so forward starts at m_index itself and back at 4.
    const int index = view()->indexOfTavrolindItem(m_item);
    // The next item is now at its position.
    const int from =
        index == VextalViewControllerProtocol::noItem ? m_index - !forward : index + (forward ? 1 : -1);
    const ItemList next = displayableItems(from, forward, 1);
    if (next.isEmpty())
        QApplication::beep();
    else
        display(next.first(), forward);
}

void TavQuickLook::selectInView()
{
    m_selectInView.stop();
    if (view() && m_item)
        view()->revealAndSelectItem(m_item);
}

// The token and the position are kept besides the item, because they are needed when it is gone:
// m_token to recognize its deletion, m_index to find what follows it. There must be a view.
void TavQuickLook::display(const ItemRef &item, bool forward)
{
    m_item = item;
    m_token = item->realToken();
    m_index = view()->indexOfTavrolindItem(item);
    m_goesForward = forward;
    m_fullSize.stop();
    if (!isVisible()) {
        // Also without a window manager that can maximize it.
        setGeometry(view()->actualView()->screen()->availableGeometry());
        showMaximized();
        WaitingPeople::watchForPresses(windowHandle());
        raise();
        activateWindow();
        m_picture->setFocus();
        // Comes before the picture is shown, since showPicture() fills the chart only if it is
        // visible.
        showHistogram(showsHistogram.get());
    }
    m_selectInView.start();
    showValues();
    wantPictures(forward);
    // A picture that was fetched ahead is there at once. Otherwise the thumbnail bridges the time
    // until pictureArrived() is called.
    if (const PictureCache::Picture *picture = m_cache.find(*item))
        showPicture(*picture, true);
    else
        showStoredThumbnail();
    findOutWhatIsAllowed();
}

void TavQuickLook::wantPictures(bool forward)
{
    constexpr int ahead = 8;
    if (!m_item || !view())
        return;
    // In device pixels: a view of 1500 x 1000 on a screen with ratio 2 asks for 3000 x 2000.
    m_cache.setLargest(m_picture->size() * m_picture->devicePixelRatio());
    // The shown item comes first, then up to eight pictures in the direction of travel: from
    // position 10, those from 11 on, or from 9 down.
    m_cache.want(ItemList{m_item} + displayableItems(m_index + (forward ? 1 : -1), forward, ahead));
}

void TavQuickLook::showValues()
{
    if (!m_item || !view())
        return;
    m_cockpit->information->setText(m_item->objectInfoString());
    m_cockpit->rating->setRating(m_item->rating());
    // Index 0 counts as no label, whatever label() would return.
    const QString label = m_item->currentLabelIndex() ? m_item->label() : QString();
    m_cockpit->label->setText(label.isEmpty() ? Text::NoLabelOnPicture() : label);
    // Looks for a picture, not just a neighbour, so the button is also disabled if the items
    // before this one have none.
    m_cockpit->previous->setEnabled(!displayableItems(m_index - 1, false, 1).isEmpty());
    m_cockpit->next->setEnabled(!displayableItems(m_index + 1, true, 1).isEmpty());
    for (const auto &[button, command] :
        {std::pair{m_cockpit->rotateLeft, "rotateLeft"}, {m_cockpit->rotateRight, "rotateRight"}})
        button->setEnabled(
            PictureCache::showsFile(*m_item) && hub().validateMenuItem(command, {m_item}).enabled);
    showTitle();
}

void TavQuickLook::showTitle()
{
    const int percent = int(m_picture->scale() * 100);
    const QString name = shownName(m_item->name());
    setWindowTitle(
        m_isThumbnail ? Text::ViewerTitleOfThumbnail(name, percent) : Text::ViewerTitle(name, percent));
}

// Shows something until the file is decoded.
void TavQuickLook::showStoredThumbnail()
{
    // A thumbnail that only bridges the decoding isn't called one in the title; this is for items
    // whose file itself is not shown.
    m_isThumbnail = !PictureCache::showsFile(*m_item);
    // For a live search result, thumbnail() would create the thumbnail now, and the window would freeze while
    // Glintwick works.
    const QImage stored = m_item->isRealFinderFoundItem() ? QImage() : inSRgb(m_item->thumbnail());
    m_picture->displayImage(stored, QSize(int(m_item->mediaWidth()), int(m_item->mediaHeight())));
    m_histogram->showPicture({});
    setLoading(true);
}

void TavQuickLook::pictureArrived(const ItemRef &item)
{
    const PictureCache::Picture *picture = m_item && m_item->sameItem(*item) ? m_cache.find(*item) : nullptr;
    if (picture)
        showPicture(*picture, false);
}

void TavQuickLook::showPicture(const PictureCache::Picture &picture, bool isNew)
{
    setLoading(false);
    // The state is set before the image, because a change of scale runs scaleHasChanged(), which
    // reads it for the title and for loading the full size.
    m_isThumbnail = picture.isThumbnail;
    m_isFullSize = false;
    m_fullSize.stop();
    if (picture.image.isNull()) {
        constexpr int iconSide = 256;
        m_picture->displayImage(iconForItem(*m_item).pixmap(iconSide).toImage());
        m_picture->scale100();
    } else if (isNew) {
        m_picture->displayImage(picture.image, picture.fileSize);
    } else {
        m_picture->replaceImage(picture.image, picture.fileSize);
    }
    if (m_histogram->isVisible())
        m_histogram->showPicture(picture.image);
}

void TavQuickLook::scaleHasChanged()
{
    if (!m_item)
        return;
    showTitle();
    const PictureCache::Picture *picture = m_cache.find(*m_item);
    // The cached picture is limited by setLargest(), so enlarging is the moment to load more.
    // m_isFullSize is true from the start of the job, so further zooming doesn't start it again.
    if (picture && !picture->isThumbnail && !m_isFullSize && m_picture->isShownEnlarged())
        loadFullSize();
}

void TavQuickLook::loadFullSize()
{
    m_isFullSize = true;
    setLoading(true);
    // The item is captured, because m_item may have changed when the job runs. If loading fails,
    // the picture from the cache stays.
    m_fullSize.start([this, item = m_item](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        const QString path = isWanted() ? item->POSIXPathIfOnline() : QString();
        FilePicture picture = path.isNull() ? FilePicture() : loadImageFromURL(path, 0, isWanted);
        picture.image = inSRgb(picture.image);
        return [this, picture] {
            setLoading(false);
            if (!picture.image.isNull())
                m_picture->replaceImage(picture.image, picture.fileSize);
        };
    });
}

// This asks the disk, which can be slow.
void TavQuickLook::findOutWhatIsAllowed()
{
    m_permissions.start([this, item = m_item](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        const QString path = isWanted() ? item->POSIXPathIfOnline() : QString();
        // Without a path, as for an offline file, this is true, and canWriteXmpBeside() isn't
        // asked with a null path.
        const bool mayWrite = path.isNull() || feCanWrite(path);
        // mayRate is worked out here, still in the job, since it may ask the disk. A file that
        // can't be written can still be rated if XMP can be written beside it.
        return [this, mayWrite, mayRate = mayWrite || canWriteXmpBeside(path)] {
            const bool mayChange = !refusalOfChanges();
            m_cockpit->trash->setEnabled(mayWrite && mayChange);
            m_cockpit->rating->setEnabled(mayRate && mayChange);
            m_cockpit->label->setEnabled(mayChange);
        };
    });
}

void TavQuickLook::setLoading(bool isLoading)
{
    // Hidden at first even when loading starts, so the bar appears only if loading takes longer
    // than 300 ms.
    m_progress->hide();
    if (isLoading)
        m_showProgress.start();
    else
        m_showProgress.stop();
}

void TavQuickLook::run(const char *command, int tag)
{
    if (!m_item || !hub().runCommand(command, {m_item}, nullptr, tag))
        QApplication::beep();
    showValues(); // shows the stored values, even if the command has failed
}

void TavQuickLook::deleteItem(bool withOriginal)
{
    if (!m_item || !view())
        return;
    // With nothing to show next in either direction, it beeps and keeps the item. After a
    // deletion, the notification leads to showWhatTookItsPlace(), not this method.
    const bool isTheLast =
        displayableItems(m_index + 1, true, 1).isEmpty() && displayableItems(m_index - 1, false, 1).isEmpty();
    if (isTheLast)
        QApplication::beep();
    else
        hub().deleteItems({m_item}, withOriginal);
}

void TavQuickLook::showWhatTookItsPlace()
{
    if (!m_item || !view() || view()->indexOfTavrolindItem(m_item) != VextalViewControllerProtocol::noItem)
        return;
    // If 4 of the positions 3, 4 and 5 was deleted, the former 5 is now at 4, which is m_index.
    // With no picture from there on, the search goes back from 3.
    ItemList neighbours = displayableItems(m_index, true, 1);
    if (neighbours.isEmpty())
        neighbours = displayableItems(m_index - 1, false, 1);
    if (neighbours.isEmpty())
        close();
    else
        display(neighbours.first(), m_goesForward);
}

// The arrow keys go through the photos wherever the focus is. A button would move the focus instead.
bool TavQuickLook::eventFilter(QObject *control, QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    const bool steps = key == Qt::Key_Left || key == Qt::Key_Right;
    if (steps)
        step(key == Qt::Key_Right);
    return steps || QWidget::eventFilter(control, event);
}

// The viewer's own keys are tested first, m_keys gets what is left, and QWidget what that doesn't
// handle.
void TavQuickLook::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    const bool closes = key == Qt::Key_Escape || key == Qt::Key_Space || event->matches(QKeySequence::Close);
    if (closes && event->isAutoRepeat())
        return; // the key that opened the viewer is still being held
    if (closes)
        close();
    else if (key == Qt::Key_Left || key == Qt::Key_Right)
        step(key == Qt::Key_Right);
    else if (key == Qt::Key_H)
        showHistogram(!showsHistogram.get());
    else if (!m_keys.handleKey(*event))
        QWidget::keyPressEvent(event);
}

void TavQuickLook::mousePressEvent(QMouseEvent *event)
{
    if (event->button() == Qt::BackButton || event->button() == Qt::ForwardButton)
        step(event->button() == Qt::ForwardButton);
}

void TavQuickLook::contextMenuEvent(QContextMenuEvent *event)
{
    QMenu menu;
    if (m_item)
        hub().prepareContextMenu(&menu, {m_item}, nullptr);
    menu.exec(event->globalPos());
}

// The panels lie over the picture outside the layout, so they are placed by hand. The size comes
// first, as the position depends on it: in a window of 1000 x 800, a cockpit of 600 x 80 goes to
// 200, 700.
void TavQuickLook::resizeEvent(QResizeEvent *)
{
    m_cockpit->resize(m_cockpit->sizeHint().boundedTo(size() - QSize(margin, margin)));
    m_cockpit->move((width() - m_cockpit->width()) / 2, height() - m_cockpit->height() - margin);
    m_histogram->move(width() - m_histogram->width() - margin, margin);
    m_progress->move((width() - m_progress->width()) / 2, (height() - m_progress->height()) / 2);
    m_sizeChange.start();
}

void TavQuickLook::hideEvent(QHideEvent *event)
{
    if (event->spontaneous()) // it was only minimized
        return;
    // Needs the window and the item, so it comes before both are dropped.
    selectInView();
    followWindow(nullptr);
    // Without an item, scaleHasChanged() returns at once if emptying the picture changes the
    // scale.
    m_item = nullptr;
    m_fullSize.stop();
    m_permissions.stop();
    setLoading(false);
    m_cache.clear();
    m_picture->displayImage({});
    m_histogram->showPicture({});
}
