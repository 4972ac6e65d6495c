#include "browser/navigation/history.h"

#include "browser/navigation/navigation.texts.h"
#include "catalog/items/vextalitem.h"
#include "controls/look/itemicons.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/segmentedcontrol.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/text/safetexts.h"

#include <QMenu>
#include <QScopedValueRollback>

static constexpr int mostPlaces = 200, mostMenuItems = 20;

KVNavigationButtonController::KVNavigationButtonController(
    TavSegmentedControl *control, VextalWindowControllerProtocol *window)
    : QObject(control)
    , m_control(control)
    , m_window(window)
{
    addButton(Back, "ToolbarButtonArrowLeft", Text::Back());
    addButton(Forward, "ToolbarButtonArrowRight", Text::Forward());
    observeModel();
    checkBackAndForwardButtonStatus();
}

void KVNavigationButtonController::addButton(
    Direction direction, const QString &imageName, const QString &name)
{
    KVColorButton *button = m_control->addSegment(imageName, name);
    auto *menu = new QMenu(button);
    button->setMenu(menu);
    button->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(button, &QToolButton::clicked, this, [this, direction] { go(direction, 0); });
    connect(button, &QWidget::customContextMenuRequested, button, &QToolButton::showMenu);
    connect(menu, &QMenu::aboutToShow, this, [this, menu, direction] { fillMenu(menu, direction); });
}

static bool isOfCatalog(const VextalItem &root, const pmrToken &catalog)
{
    return catalog.theClass == ItemClass::Catalog && (root.isCatalog() || root.isCatalogItem())
        && root.itemID() == catalog.catID;
}

void KVNavigationButtonController::observeModel()
{
    Notifications &center = Notifications::center();
    center.observe(
        Notify::DatabaseCleared, this, [this] { forget([](const VextalItem &) { return true; }); });
    center.observe(Notify::CatalogUpdated, this, [this](const pmrToken &catalog) {
        forget([&](const VextalItem &root) { return isOfCatalog(root, catalog); });
        forgetSelected(catalog);
    });
    center.observe(Notify::ItemDeleted, this, [this](const pmrToken &item) {
        forget(
            [&](const VextalItem &root) { return sameToken(root.token(), item) || isOfCatalog(root, item); });
    });
}

void KVNavigationButtonController::newRootItem(
    const ItemRef &root, const ItemRef &previous, const ItemList &selection, int firstVisibleItem)
{
    if (m_weAreChanging)
        return;
    if (root && root->itemClass() == ItemClass::DuplicatesRoot)
        forget([](const VextalItem &old) { return old.itemClass() == ItemClass::DuplicatesRoot; });
    if (previous)
        m_places[Back].prepend(
            {previous->copyWithParent(nullptr), selection, firstVisibleItem, m_window->shownResults()});
    if (m_places[Back].size() > mostPlaces)
        m_places[Back].removeLast();
    m_places[Forward].clear();
    checkBackAndForwardButtonStatus();
}

// If a folder is deleted, there is a notification for the folder, but not for its contents.
static bool wentWithItsFolder(const VextalItem &root)
{
    return root.isCatalogItem() && root.name().isEmpty();
}

void KVNavigationButtonController::go(Direction direction, qsizetype placesToSkip)
{
    QList<Place> &ahead = m_places[direction];
    QList<Place> &behind = m_places[direction == Back ? Forward : Back];
    while (placesToSkip < ahead.size() && wentWithItsFolder(*ahead[placesToSkip].root))
        ahead.removeAt(placesToSkip);
    if (placesToSkip >= ahead.size())
        return checkBackAndForwardButtonStatus();
    if (const ItemRef root = m_window->rootItem()) {
        behind.prepend({root->copyWithParent(nullptr), m_window->contentSelection(),
            m_window->indexOfFirstVisibleItem(), m_window->shownResults()});
    }
    while (placesToSkip-- > 0)
        behind.prepend(ahead.takeFirst());
    const Place place = ahead.takeFirst();
    {
        const QScopedValueRollback changing(m_weAreChanging, true);
        m_window->setNewRootItem(place.root, place.selection, place.firstVisibleItem);
    }
    checkBackAndForwardButtonStatus();
    m_window->selectSourceItemFor(place.root, false);
    if (place.results)
        place.results->bringBack();
}

void KVNavigationButtonController::forget(const std::function<bool(const VextalItem &)> &isGone)
{
    for (QList<Place> &places : m_places)
        places.removeIf([&](const Place &place) { return isGone(*place.root); });
    checkBackAndForwardButtonStatus();
}

// In a collection of files from several catalogs, the IDs may now belong to other files.
void KVNavigationButtonController::forgetSelected(const pmrToken &catalog)
{
    for (QList<Place> &places : m_places) {
        for (Place &place : places)
            place.selection.removeIf([&](const ItemRef &item) {
                return item->isCatalogItem() && item->itemID() == catalog.catID;
            });
    }
}

void KVNavigationButtonController::fillMenu(QMenu *menu, Direction direction)
{
    menu->clear();
    const QList<Place> &places = m_places[direction];
    for (qsizetype index = 0; index < places.size() && menu->actions().size() < mostMenuItems; ++index) {
        const VextalItem &root = *places[index].root;
        const std::optional<ResultsInHistory> &results = places[index].results;
        if (QString name = shownName(results ? results->title : root.name()); !name.isEmpty()) {
            menu->addAction(iconForItem(root), name.replace('&', "&&"), this,
                [this, direction, index] { go(direction, index); });
        }
    }
}

void KVNavigationButtonController::checkBackAndForwardButtonStatus()
{
    for (const Direction direction : {Back, Forward})
        m_control->segment(direction)->setEnabled(!m_places[direction].isEmpty());
}
