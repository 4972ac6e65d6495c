#include "search/duplicates/duplicateitems.h"

#include "catalog/changes/remembereditems.h"
#include "core/base/format.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/sidebyside.h"
#include "search/duplicates/duplicates.texts.h"

namespace {
class VextalItemDuplicateRoot : public VextalItem {
public:
    VextalItemDuplicateRoot(const pmrToken &token, const ItemRef &parent)
        : VextalItem(token, parent, false)
    {
        setCanExpand(true);
    }

    QString name() const override
    {
        return DuplicateItems::singleton().list()->isUniqueOnly() ? Text::UniqueFiles() : Text::Duplicates();
    }
    QString iconName() const override { return "Duplicates"; }
    QString description() const override
    {
        const bool isUnique = DuplicateItems::singleton().list()->isUniqueOnly();
        return isUnique ? "Unique Results Root" : "Duplicate Root";
    }
    bool canDelete() const override { return false; }
    bool isOnlineNow() const override { return false; }
    bool canRevealInFinder() const override { return false; }

protected:
    std::optional<ItemList> loadSubNodes() override
    {
        const VextalItemDuplicate::ListRef list = DuplicateItems::singleton().list();
        const ItemRef root = shared_from_this();
        ItemList heads;
        heads.reserve(qsizetype(list->count()));
        SideBySide<VextalItemDuplicate> made;
        for (size_t group = 0; group < list->count(); ++group) {
            if (list->hasHead(group))
                heads << made.make(list->head(group), root, list, group);
        }
        return heads;
    }
};
}

VextalItemDuplicate::VextalItemDuplicate(
    const DuplicateMember &member, const ItemRef &parent, ListRef list, size_t group)
    : VextalItem({ItemClass::Item, member.catalog, member.item}, parent, list->isOfFolders())
    , m_list(std::move(list))
    , m_group(group)
{
    setCanExpand(member == head() && m_list->hasTwins(group));
}

quint64 VextalItemDuplicate::twins() const
{
    return canExpand() ? group().size() - 1 : 0;
}

QString VextalItemDuplicate::description() const
{
    return formatText("duplicate original, name=%@", {name()});
}

std::optional<ItemList> VextalItemDuplicate::loadSubNodes()
{
    ItemList twins;
    if (!canExpand())
        return twins;
    for (const DuplicateMember &member : group()) {
        if (member != head())
            twins << std::make_shared<VextalItemDuplicate>(member, shared_from_this(), m_list, m_group);
    }
    return twins;
}

DuplicateItems &DuplicateItems::singleton()
{
    static auto *const items = new DuplicateItems;
    return *items;
}

DuplicateItems::DuplicateItems()
{
    VextalItem::registerKind(
        ItemClass::DuplicatesRoot, [](const pmrToken &token, const ItemRef &parent) -> ItemRef {
            return std::make_shared<VextalItemDuplicateRoot>(token, parent);
        });
    Notifications &center = Notifications::center();
    center.observe(Notify::ItemDeleted, &m_observer, [this](const pmrToken &item) { itemDeleted(item); });
    center.observe(Notify::CatalogDataChanged, &m_observer, [this](const pmrToken &item) {
        if (item.theClass == ItemClass::Catalog) // another computer may have changed anything
            catalogChanged(item.catID);
    });
    center.observe({Notify::DatabaseWillLoad, Notify::DatabaseCleared}, &m_observer, [this] { clear(); });
    center.observe(Notify::CatalogUpdated, &m_observer, [this] {
        if (!m_list->idsHold())
            clear();
    });
}

ItemRef DuplicateItems::root() const
{
    return VextalItem::itemCreateMetaItem(ItemClass::DuplicatesRoot);
}

VextalItemDuplicate::ListRef DuplicateItems::list()
{
    dropVanished();
    return m_list;
}

std::function<void()> DuplicateItems::placesOf(quint32 catalog, const std::vector<quint32> &items)
{
    std::vector<DuplicateMember> listed;
    ItemList found;
    for (const quint32 item : m_list->entriesAmong(catalog, items)) {
        listed.push_back({catalog, item});
        found << VextalItem::itemWithCatItem(catalog, item);
    }
    if (listed.empty())
        return [] {};
    return [this, list = std::weak_ptr(m_list), listed, remembered = RememberedItems(found)]() mutable {
        std::map<DuplicateMember, DuplicateMember> back;
        const ItemList items = remembered.find();
        for (qsizetype i = 0; i < items.size(); ++i) {
            if (!items[i])
                continue;
            const DuplicateMember now = {items[i]->itemID(), items[i]->itemSubID()};
            back.emplace(std::exchange(listed[size_t(i)], now), now);
        }
        if (list.lock() == m_list && m_list->putBack(back))
            announceChange();
    };
}

void DuplicateItems::duplicateItemsPrepare(const dupSearchParamBlock &what)
{
    m_list = std::make_shared<DuplicateList>(DuplicateGroups(), what);
    m_changed.clear();
    m_isSearching = true;
    Notifications::center().post(Notify::DuplicatesStart);
}

bool DuplicateItems::duplicateItemsDone(DuplicateGroups &&groups, const dupSearchParamBlock &what)
{
    m_isSearching = false;
    auto found = std::make_shared<DuplicateList>(std::move(groups), what);
    const bool holds = found->idsHold();
    if (holds)
        m_list = std::move(found);
    dropVanished();
    Notifications::center().post(Notify::DuplicatesDone);
    return holds;
}

void DuplicateItems::itemDeleted(const pmrToken &item)
{
    if (item.theClass == ItemClass::Catalog)
        return clear();
    if (item.theClass != ItemClass::Item)
        return;
    if (m_list->remove({item.catID, item.catItemID}) == DuplicateList::Removed::LastTwin)
        announceChange(); // its head has no children left
    catalogChanged(item.catID); // nobody reports what was inside a deleted folder
}

void DuplicateItems::catalogChanged(quint32 catalog)
{
    if (m_list->count() == 0 && !m_isSearching)
        return;
    m_changed.insert(catalog);
    if (!std::exchange(m_willLook, true))
        RunLoop::after(0, &m_observer, [this] {
            m_willLook = false;
            dropVanished();
        });
}

void DuplicateItems::clear()
{
    if (m_list->count() == 0)
        return;
    const dupSearchParamBlock what = {
        .uniqueOnly = m_list->isUniqueOnly(), .foldersOnly = m_list->isOfFolders()};
    m_list = std::make_shared<DuplicateList>(DuplicateGroups(), what);
    m_changed.clear();
    Notifications::center().post(Notify::DuplicatesChanged); // at once: the rows' IDs are invalid now
}

void DuplicateItems::dropVanished()
{
    if (!m_isSearching && !m_changed.isEmpty() && m_list->dropVanished(std::exchange(m_changed, {})))
        announceChange();
}

void DuplicateItems::announceChange()
{
    constexpr double seconds = 0.1; // usually, several items are deleted together
    if (std::exchange(m_willAnnounce, true))
        return;
    RunLoop::after(seconds, &m_observer, [this] {
        m_willAnnounce = false;
        Notifications::center().post(Notify::DuplicatesChanged);
    });
}
