/*
 * Ties an item view to its window, the catalog's notifications and the Undo history from loading
 * to unloading. Notifications about single items pass through follow() to the abstract functions;
 * during a bulk change they are dropped, and bulkChangeDone() reads the items afresh at the end.
 * Changes of the selection or the count only set a flag, and sendReports() delivers them later,
 * comparing the selection with m_reportedSelection to decide whether it deserves an Undo step. A
 * null m_window means that the view is not loaded, so a report that comes due after unloadVXView()
 * reaches nobody.
 */
#include "browser/views/itemviewcontroller.h"

#include "browser/navigation/navigationbar.h"
#include "browser/viewer/tavquicklook.h"
#include "browser/views/views.texts.h"
#include "catalog/items/containers.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/itemcommands.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/tableprinting.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "inspector/commands/vextaldelegate.h"

#include <QLayout>
#include <QScrollBar>
#include <QTreeView>

ItemViewController::~ItemViewController()
{
    // Covers a view that was never unloaded, and one whose deleteLater() is still pending, which
    // Qt then cancels. If the container has already deleted the widget, the QPointer is null.
    delete m_widget;
}

void ItemViewController::loadVXViewIntoView(QWidget *container, VextalWindowControllerProtocol *window)
{
    // Set before makeView(), so that a subclass can reach the window while it builds its widget.
    // The container must already have a layout.
    m_window = window;
    // The end of a bulk change may have passed while this view was not observing. A flag left over
    // from then would keep follow() silent.
    m_isInBulkChange = false;
    m_widget = makeView();
    container->layout()->addWidget(m_widget);
    m_widget->show();
    prepareAppearance();
    observeModel();
}

void ItemViewController::unloadVXView()
{
    if (!m_window)
        return;
    // This comes first because accepting the name may still need the items, the observers and the
    // window.
    if (isFirstResponder())
        makeFirstResponder(); // accepts a name that is being typed
    Notifications::center().remove(this);
    UndoManager::singleton().removeAllActions(this);
    // m_window is still set at this point, so a subclass can use it while it lets go of its items.
    dropItems();
    m_reportedSelection.clear();
    m_window = nullptr;
    if (m_widget) {
        m_widget->hide();
        m_widget->deleteLater();
    }
}

void ItemViewController::observeModel()
{
    using Value = VXNavigationBarController::Value;
    const struct {
        Notification<pmrToken> notification;
        Change change;
        std::optional<Value> filteredBy;
    } changes[] = {
        {Notify::ItemRenamed, Change::Name, Value::Name},
        {Notify::LabelChanged, Change::Label, Value::Label},
        {Notify::KeywordsChanged, Change::Keywords},
        {Notify::CommentChanged, Change::Comment},
        {Notify::CatalogDataChanged, Change::CatalogData, Value::Metadata},
        {Notify::CatalogTextChanged, Change::Comment},
        {Notify::MetadataChanged, Change::Metadata},
        {Notify::RatingChanged, Change::Rating, Value::Rating},
    };
    for (const auto &entry : changes) {
        // The entry is captured by value, as the array is gone when a notification arrives. The
        // view takes in the change before the navigation bar hears of it.
        follow(entry.notification, [this, entry](const pmrToken &item) {
            itemChanged(item, entry.change);
            if (entry.filteredBy && navBar())
                navBar()->valuesHaveChanged(*entry.filteredBy);
        });
    }
    follow(Notify::ItemAdded, [this](const pmrToken &item) { itemAdded(item); });
    follow(Notify::ItemDeleted, [this](const pmrToken &item) { itemDeleted(item); });
    follow(Notify::ItemMoved, [this](const pmrToken &item) { itemMoved(item); });

    Notifications &center = Notifications::center();
    center.observe(Notify::StopUpdates, this, [this] { m_isInBulkChange = true; });
    center.observe(Notify::BulkChangeDone, this, [this] {
        m_isInBulkChange = false;
        bulkChangeDone();
    });
    center.observe(Notify::CatalogUpdated, this, [this] { forgetSelections(); });
    center.observe({Notify::AppearanceChanged, Notify::LabelsChanged, Notify::MountsChanged}, this,
        [this] { prepareAppearance(); });
}

void ItemViewController::follow(
    const Notification<pmrToken> &notification, std::function<void(const pmrToken &)> react)
{
    // Registering with this as the observer lets unloadVXView() remove everything in one call. The
    // count is reported after changed values too, since a filter may now show or hide the item.
    Notifications::center().observe(notification, this, [this, react](const pmrToken &item) {
        if (m_isInBulkChange)
            return;
        react(item);
        itemCountDidChange();
    });
}

void ItemViewController::bulkChangeDone()
{
    // Otherwise refresh() would show the children that the root had loaded before the bulk change.
    if (const ItemRef root = rootItem())
        root->removeSubNodes();
    refresh();
}

void ItemViewController::repaint()
{
    // A scroll area draws its contents on the viewport, so updating the area itself would not
    // redraw the items.
    auto *area = qobject_cast<QAbstractScrollArea *>(actualView());
    (area ? area->viewport() : actualView())->update();
}

VXNavigationBarController *ItemViewController::navBar() const
{
    return m_window ? m_window->navigationBarController() : nullptr;
}

ItemRef ItemViewController::rootItem() const
{
    return m_window ? m_window->rootItem() : nullptr;
}

QString ItemViewController::nameOfRootItem() const
{
    const ItemRef root = rootItem();
    return root ? root->name() : QString();
}

bool ItemViewController::isFirstResponder() const
{
    const QWidget *view = m_widget ? actualView() : nullptr;
    // The focus may also be in a child of the view, such as the editor for a name.
    return view && view->isAncestorOf(view->window()->focusWidget());
}

void ItemViewController::makeFirstResponder()
{
    actualView()->setFocus();
}

// Call this when their IDs may belong to other items.
void ItemViewController::forgetSelections()
{
    m_reportedSelection.clear();
    UndoManager::singleton().removeAllActions(this);
}

void ItemViewController::reloadData()
{
    // Unlike refresh(), this starts afresh. Since m_reportedSelection is now empty, the selection
    // made below adds no Undo step.
    forgetSelections();
    readItems();
    if (selectsFirstItem())
        selectItemAtIndex(0);
    scrollItemAtIndexToTop(0);
    selectionDidChange();
    itemCountDidChange();
}

void ItemViewController::refresh()
{
    // All of this must be read before readItems(), which may lose the selection and shift the
    // indexes.
    const ItemList selection = getSelection();
    const int top = indexOfFirstVisibleItem();
    const ItemRef topItem = tavrolindItemAtIndex(top);
    const auto *area = qobject_cast<QAbstractScrollArea *>(actualView());
    const int position = area ? area->verticalScrollBar()->value() : 0;

    readItems();
    selectItems(selection);

    // If the top item is gone, its old index is used, limited to the last item: with top 40 and 30
    // items left, that is 29.
    const int newTop = indexOfTavrolindItem(topItem);
    scrollItemAtIndexToTop(newTop != noItem ? newTop : std::min(top, numItemsInView() - 1));
    if (area && newTop == top) // restore the exact position
        area->verticalScrollBar()->setValue(position);
    selectionDidChange();
    itemCountDidChange();
}

void ItemViewController::selectionDidChange()
{
    // The flag must be set after this call. If it were set first, scheduleReports() would think
    // that a report was already waiting, and none would be sent. The same goes for
    // itemCountDidChange().
    scheduleReports();
    m_selectionChanged = true;
}

void ItemViewController::itemCountDidChange()
{
    scheduleReports();
    m_countChanged = true;
}

void ItemViewController::scheduleReports()
{
    if (!m_selectionChanged && !m_countChanged)
        RunLoop::after(
            0, this, [this] { sendReports(); }, RunLoop::During::Always);
}

void ItemViewController::sendReports()
{
    // The flags are cleared before anyone is told, so that a change made in response schedules
    // another report. They are cleared without a window too, or a view that is loaded again could
    // never report.
    const bool selectionChanged = std::exchange(m_selectionChanged, false);
    const bool countChanged = std::exchange(m_countChanged, false);
    if (m_window && countChanged)
        Notifications::center().post(Notify::ItemCountShown);
    if (m_window && selectionChanged) {
        const ItemList before = std::exchange(m_reportedSelection, getSelection());
        // Moving from one item to the next is not worth a step in the Undo history.
        if (!before.isEmpty() && before.size() != m_reportedSelection.size())
            offerToSelectAgain(before);
        reportSelection();
    }
}

void ItemViewController::offerToSelectAgain(const ItemList &items)
{
    constexpr int largeSelection = 50'000; // the history keeps at most one selection of this size
    UndoManager &history = UndoManager::singleton();
    // While undoing or redoing, the other steps are left in place, since this call comes from one
    // of them.
    if (items.size() > largeSelection && !history.isUndoingOrRedoing())
        history.removeAllActions(this);
    // When undone, the action first registers the present selection, which becomes the Redo step,
    // and then restores the earlier one.
    history.registerSelection(this, Text::ChangeOfSelection(), [this, items] {
        offerToSelectAgain(getSelection());
        replaceSelection(items);
        m_reportedSelection.clear(); // so that the next report adds no Undo step
    });
}

void ItemViewController::reportSelection()
{
    m_window->selectionHasChanged();
}

void ItemViewController::replaceSelection(const ItemList &items)
{
    // Selecting an item that no view contains leaves nothing selected.
    const ItemRef neverShown = VextalItem::itemCreateMetaItem(ItemClass::SourceListRoot);
    selectItems(items.isEmpty() ? ItemList{neverShown} : items);
}

void ItemViewController::revealAndSelectIndex(int index)
{
    if (index == noItem)
        return;
    selectItemAtIndex(index);
    scrollItemAtIndexToVisible(index);
}

void ItemViewController::revealAndSelectItem(const ItemRef &item)
{
    revealAndSelectIndex(indexOfTavrolindItem(item));
}

void ItemViewController::selectItemByToken(const pmrToken &token)
{
    revealAndSelectItem(VextalItem::itemWithPMRToken(token));
}

bool ItemViewController::selectItemByName(const QString &name)
{
    // Names are compared exactly, including case, and the first match wins. Without a match the
    // selection is cleared, so that no item of another name stays selected.
    for (int index = 0; index < numItemsInView(); ++index) {
        const ItemRef item = tavrolindItemAtIndex(index);
        if (item && item->name() == name) {
            revealAndSelectIndex(index);
            return true;
        }
    }
    replaceSelection({});
    return false;
}

ItemRef ItemViewController::nextOrPreviousItem(bool next, const ItemRef &item) const
{
    const int index = indexOfTavrolindItem(item);
    // At either end this asks for index -1 or one past the last item, and relies on getting null
    // for it.
    return index == noItem ? nullptr : tavrolindItemAtIndex(index + (next ? 1 : -1));
}

bool ItemViewController::goToNextOrPreviousItem(bool next)
{
    const ItemList selection = getSelection();
    if (selection.isEmpty())
        return false;
    // With items 3 to 5 selected, next leads to 6 and previous to 2.
    const ItemRef neighbour = nextOrPreviousItem(next, next ? selection.last() : selection.first());
    revealAndSelectItem(neighbour);
    return bool(neighbour);
}

void ItemViewController::openItems()
{
    const ItemList selection = getSelection();
    if (m_window && !selection.isEmpty())
        m_window->contentViewItemsDoubleClicked(selection);
}

void ItemViewController::deleteSelectedItems()
{
    deleteSelection(false);
}

int ItemViewController::deleteSelectedItemsANDOriginalFiles()
{
    return deleteSelection(true);
}

void ItemViewController::showTavQuickLook()
{
    if (const ItemList selection = getSelection(); m_window && !selection.isEmpty())
        TavQuickLook::singleton().showItem(selection.first(), m_window);
}

// If nothing selected can be rated, such as a sidecar between two photos, the digit does nothing. If it
// selected a name, the next digits would rate photos somewhere else. But people may type the name of a
// folder.
bool ItemViewController::changeRating(int rating)
{
    const ItemList selection = getSelection();
    if (hub().runCommand("setStarRating", selection, m_window, rating))
        return true;
    ItemList shown;
    for (int index = 0; index < std::min(numItemsInView(), ItemRequest::mostInSample); ++index)
        shown << tavrolindItemAtIndex(index);
    const auto isFolder = [](const ItemRef &item) { return isContainer(*item); };
    const auto isMeant = [&](const ItemRef &item) {
        return isFolder(item) && item->name().startsWith(QString::number(rating));
    };
    // For the digit 2, a folder named "2023" makes this return false, so the key can be used for
    // typing. An empty selection passes the first test too.
    if (std::ranges::all_of(selection, isFolder) && std::ranges::any_of(shown, isMeant))
        return false;
    return hub().validateMenuItem("setStarRating", shown, m_window, rating).enabled;
}

int ItemViewController::deleteSelection(bool withOriginals)
{
    // Stays Failed if the deletion is not carried out. The function below has to run before
    // deleteAndKeepThePlace() returns, as it writes to this local variable.
    int result = Result::Failed;
    hub().deleteAndKeepThePlace(m_window, [&] { result = hub().deleteItems(getSelection(), withOriginals); });
    return result;
}

void ItemViewController::tabKeyPressed(bool shift)
{
    if (m_window)
        m_window->tabKeyPressed(shift);
}

Result ItemViewController::print(QPrinter &printer)
{
    const auto *tree = qobject_cast<QTreeView *>(actualView());
    return tree ? printTable(*tree, nameOfRootItem(), printer) : Result::Failed;
}
