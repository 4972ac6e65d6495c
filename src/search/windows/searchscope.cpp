#include "search/windows/searchscope.h"

#include "catalog/items/storedcatalogs.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/cataloglookups.h"
#include "controls/commands/popupmenus.h"
#include "controls/dialogs/catalogchoice.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/widgets/wraplayout.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/preferences/preferences.h"
#include "search/findsource.h"
#include "search/windows/windows.texts.h"

#include <QApplication>
#include <QComboBox>
#include <QPushButton>

static constexpr int labels = 15;

SearchScope::SearchScope(Offers offers, QWidget *parent)
    : QWidget(parent)
    , m_offers(offers)
    , m_popUp(new QComboBox)
    , m_button(new QPushButton(Text::ChooseCatalogs()))
{
    m_popUp->setAccessibleName(Text::WhereToSearch());
    m_popUp->setToolTip(Text::WhereToSearch());
    m_popUp->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    m_popUp->setMinimumContentsLength(20); // for narrow windows
    m_popUp->setMaxVisibleItems(24);
    m_button->setAutoDefault(false);
    auto *row = new WrapLayout(this);
    row->setContentsMargins({});
    row->setSpacing(6);
    row->addWidget(m_popUp);
    row->addWidget(m_button);
    fill();

    connect(m_popUp, &QComboBox::activated, this, &SearchScope::sourceChosen);
    connect(m_button, &QPushButton::clicked, this, &SearchScope::selectCatalogs);
    Notifications &center = Notifications::center();
    center.observe(Notify::LabelsChanged, this, [this] { fill(); });
    center.observe(Notify::DatabaseLoaded, this, [this] { showSelection(); });
    center.observe(Notify::ItemDeleted, this, [this](const pmrToken &item) {
        if (item.theClass == ItemClass::Catalog)
            showSelection();
    });
}

void SearchScope::fill()
{
    const qint16 current = m_popUp->count() ? source() : qint16(FindSource::All);
    const auto add = [this](const QString &title, int source, const QIcon &icon = {}) {
        m_popUp->addItem(icon, title, source);
    };
    m_popUp->clear();
    add(Text::AllCatalogs(), FindSource::All);
    add(Text::SelectedCatalogs(), FindSource::CurrentSelection);
    if (m_offers == Offers::CatalogsThemselvesToo)
        add(Text::CatalogsThemselves(), FindSource::CatalogMetadata);
    m_popUp->insertSeparator(m_popUp->count());
    add(Text::CatalogsWithoutLabel(), FindSource::NoLabel);
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    for (int label = 1; label <= labels; ++label)
        add(Text::CatalogsWithLabel(preferences.getLabelName(label)), FindSource::NoLabel + label,
            imageFromColor(preferences.labelColorForIndex(label)));
    setSource(current);
}

qint16 SearchScope::source() const
{
    return qint16(m_popUp->currentData().toInt());
}

void SearchScope::setSource(qint16 source)
{
    setPosition(m_popUp->findData(int(source)));
}

int SearchScope::position() const
{
    return m_popUp->currentIndex();
}

void SearchScope::setPosition(int position)
{
    safeSelectItemAtIndex(m_popUp, m_popUp->itemData(position).isValid() ? position : 0);
    showSelection();
}

void SearchScope::setSelectedCatalogs(const QStringList &uuids)
{
    m_selected = uuids;
    showSelection();
}

void SearchScope::showQuery(const findQueryRecord &query)
{
    QStringList uuids;
    for (const quint32 catalog : query.catIDList)
        uuids << dbGetCatalogUUID(catalog);
    uuids.removeAll(QString()); // a catalog is gone
    setSelectedCatalogs(uuids + query.missingCatalogs);
    setSource(query.source);
}

void SearchScope::addTo(findQueryRecord &query) const
{
    query.source = source();
    if (query.source != FindSource::CurrentSelection)
        return;
    for (const QString &uuid : m_selected) {
        if (const quint32 catalog = dbGetCatIDFromUUID(uuid); catalog != noID)
            query.catIDList.push_back(catalog);
        else
            query.missingCatalogs << uuid;
    }
    if (query.catIDList.empty() && !m_selected.isEmpty())
        query.catIDList = {noID}; // an empty list would mean what is selected in the library
}

void SearchScope::showSelection()
{
    const bool isSelection = source() == FindSource::CurrentSelection;
    m_button->setVisible(isSelection);
    m_popUp->setItemText(m_popUp->findData(int(FindSource::CurrentSelection)),
        isSelection ? Text::SelectedCatalogsCount(int(catalogs().size())) : Text::SelectedCatalogs());
}

std::vector<quint32> SearchScope::catalogs() const
{
    std::vector<pmrToken> selection;
    for (const ItemRef &catalog : catalogsWithUUIDs(m_selected))
        selection.push_back(catalog->token());
    return findBuildListOfCatalogs(source(), selection);
}

bool SearchScope::isValid()
{
    if (source() != FindSource::CurrentSelection || !catalogs().empty())
        return true;
    QApplication::beep();
    selectCatalogs();
    return false;
}

void SearchScope::sourceChosen()
{
    showSelection();
    if (changed)
        changed();
    if (source() == FindSource::CurrentSelection && m_selected.isEmpty())
        RunLoop::after(0, this, [this] { selectCatalogs(); }); // after the menu has closed
}

void SearchScope::selectCatalogs()
{
    const auto chosen =
        ask<CatalogSelector>()->displayCatSelection(window(), {.selected = catalogsWithUUIDs(m_selected)});
    if (!chosen)
        return;
    setSelectedCatalogs(uuidsOfCatalogs(*chosen));
    if (changed)
        changed();
}
