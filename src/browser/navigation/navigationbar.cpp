#include "browser/navigation/navigationbar.h"

#include "browser/navigation/displayfilterstrip.h"
#include "browser/navigation/pathbar.h"
#include "browser/navigation/sortcontrols.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/lists/inlineeditor.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "inspector/commands/itemfiles.h"
#include "metadata/ondisk/finderitem.h"
#include "search/duplicates/duplicateitems.h"

#include <QApplication>
#include <QBoxLayout>
#include <QUrl>

VXNavigationBarController::VXNavigationBarController(VextalWindowControllerProtocol *window, QWidget *parent)
    : QWidget(parent)
    , m_window(window)
    , m_filter(new DisplayFilterStrip(
          window->displayFilterSaveName(), [this] { filterSoon(); }, this))
    , m_path(new PathBar([this](const ItemRef &item) { navBarItemClicked(item); }, this))
    , m_sort(new SortControls([this] { m_window->updateSortOrder(); }, this))
{
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // it shows less in a narrow window
    auto *bar = new KVColorView(&KVAppearance::sectionBackgroundColor);
    auto *row = new QHBoxLayout(bar);
    row->setContentsMargins(6, 3, 6, 3);
    row->setSpacing(2);
    row->addWidget(m_path, 1);
    row->addStretch();
    row->addWidget(m_sort);
    row->addStrut(m_path->sizeHint().height());

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(KVColorView::horizontalLine());
    rows->addWidget(m_filter);
    rows->addWidget(KVColorView::horizontalLine());
    rows->addWidget(bar);
    observeModel();
}

VXNavigationBarController::~VXNavigationBarController() = default;

void VXNavigationBarController::observeModel()
{
    connect(qApp, &QApplication::focusChanged, this, [this] {
        if (m_mustFilterAfterTyping && !isTypingAboutItem(*window())) {
            m_mustFilterAfterTyping = false;
            filterSoon();
        }
    });
    Notifications &center = Notifications::center();
    center.observe(
        {Notify::ItemRenamed, Notify::ItemMoved, Notify::BulkChangeDone}, this, [this] { showPath(); });
    center.observe(Notify::DatabaseWillLoad, this, [this] { setNewItem(nullptr); });
    center.observe(Notify::KeywordsChanged, this, [this] { valuesHaveChanged(Value::Keywords); });
    center.observe(Notify::CommentChanged, this, [this] { valuesHaveChanged(Value::Metadata); });
    center.observe(Notify::MountsChanged, this, [this] {
        if (displayFilter().settings.wants[DisplayFilterSettings::Online] != DisplayFilterSettings::Any)
            filterSoon();
    });
    center.observe(Notify::BulkStart, this, [this] { m_isInBulk = true; });
    center.observe(Notify::BulkEnd, this, [this] {
        m_isInBulk = false;
        valuesHaveChanged(Value::Label);
    });
}

static bool isListOfResults(const VextalItem &root)
{
    return root.isFoundSet() || root.itemClass() == ItemClass::DuplicatesRoot
        || root.itemClass() == ItemClass::FileCheckResults;
}

void VXNavigationBarController::setNewItem(const ItemRef &item)
{
    const ItemRef root = m_window->rootItem();
    m_filter->setIsOfResults(root && isListOfResults(*root));
    const bool isInAlbum = root && root->isAlbum();
    m_sort->setAlbum(isInAlbum ? std::optional(root->itemID()) : std::nullopt);
    const bool isLoose = item && item->isLooseFile();
    const bool isHit = item && item->isFoundItem() && !isLoose;
    // Shown below one of its copies.
    const bool isDuplicate = dynamic_cast<const VextalItemDuplicate *>(item.get());
    m_lastShown = isHit || isDuplicate ? VextalItem::itemWithPMRToken(item->realToken()) : item;
    if (m_lastShown && !m_lastShown->canExpand() && !isInAlbum && !isLoose && !item->isSmartFolder())
        m_lastShown = m_lastShown->parentInScope();
    showPath();
}

static ItemList stepsOnDisk(const QString &path)
{
    ItemList steps;
    QString step;
    for (const QString &name : path.split('/', Qt::SkipEmptyParts))
        steps << VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(step += '/' + name));
    return steps;
}

void VXNavigationBarController::showPath()
{
    if (m_lastShown && m_lastShown->isLooseFile())
        return m_path->setPath(stepsOnDisk(m_lastShown->realFinderPath()));
    m_path->setPath(m_lastShown ? m_lastShown->parents() << m_lastShown : ItemList());
}

void VXNavigationBarController::navBarItemClicked(const ItemRef &item)
{
    if (item->isLooseFile())
        return VXWorkspace::revealVXItemInFinder(*item);
    if (!item->canExpand())
        return;
    m_window->setNewRootItem(item);
    m_window->selectSourceItemFor(item, false);
}

void VXNavigationBarController::resizeEvent(QResizeEvent *)
{
    layOut();
}

void VXNavigationBarController::layOut()
{
    constexpr int widthForPath = 240, widthForDirection = 200, widthForSort = 180;
    m_path->setVisible(width() >= widthForPath);
    m_sort->setRoomForDirection(width() >= widthForDirection);
    m_sort->setVisible(m_showsSort && width() >= widthForSort);
}

void VXNavigationBarController::showSortPopup(bool show)
{
    if (std::exchange(m_showsSort, show) == show)
        return;
    layOut();
    if (show)
        m_window->updateSortOrder();
}

SortDescriptors VXNavigationBarController::sortDescriptors() const
{
    return m_sort->sortDescriptors();
}

void VXNavigationBarController::sortItems(ItemList &items) const
{
    ::sortItems(items, sortDescriptors());
}

bool VXNavigationBarController::isUnsorted() const
{
    return m_sort->isUnsorted();
}

const DisplayFilter &VXNavigationBarController::displayFilter() const
{
    return m_filter->filter();
}

ItemList VXNavigationBarController::filteredItems(const ItemList &items) const
{
    return displayFilter().filteredItems(items);
}

bool VXNavigationBarController::displayFilterActive() const
{
    return displayFilter().isActive();
}

void VXNavigationBarController::resetDisplayFilter()
{
    m_filter->reset();
    filterNow(); // the caller may want to select an item that was hidden
}

void VXNavigationBarController::beginResults()
{
    m_filter->beginResults();
}

void VXNavigationBarController::focusFilterField()
{
    m_filter->focusText();
}

void VXNavigationBarController::valuesHaveChanged(Value value)
{
    if (m_isInBulk || !displayFilter().dependsOn(value))
        return;
    const bool isText = value != Value::Label && value != Value::Rating;
    if (isText && isTypingAboutItem(*window()))
        m_mustFilterAfterTyping = true;
    else
        filterSoon();
}

// If people type while a long list is being filtered, it is filtered once more, not once for each key.
void VXNavigationBarController::filterSoon()
{
    if (!std::exchange(m_mustFilter, true))
        RunLoop::after(
            0, this, [this] { filterNow(); }, RunLoop::During::Always);
}

void VXNavigationBarController::filterNow()
{
    if (std::exchange(m_mustFilter, false))
        m_window->displayFilterValuesChanged();
}
