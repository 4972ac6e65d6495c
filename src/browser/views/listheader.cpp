/*
 * Ties the list's columns to the stored preferences in both directions. The constructor applies
 * the stored widths, order and sort steps first and only then starts to listen to the header and
 * the preferences. A click runs through sortBy(), which changes m_clicked, stores it, updates the
 * columns and sends sortMayHaveChanged(); whoever receives that asks sortDescriptors() for the
 * full order. The menus only set preferences, and the observers then show or hide the columns.
 * Stored entries name columns by identifier, not by number, so they still fit when the set of
 * columns changes.
 */
#include "browser/views/listheader.h"

#include "browser/navigation/navigation.texts.h"
#include "browser/views/listcolumns.h"
#include "browser/views/listmodel.h"
#include "browser/views/views.texts.h"
#include "catalog/items/itemgetters.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/fields.texts.h"
#include "controls/commands/commands.h"
#include "controls/lists/listcells.h"
#include "controls/lists/outlineview.h"
#include "controls/look/textsize.h"
#include "core/text/common.texts.h"

#include <QHeaderView>
#include <QMenu>

static const Pref<QVariantMap> columnWidths{"listViewColumnWidths"}; // by identifier
static const Pref<QStringList> columnOrder{"listViewColumnOrder"}; // identifiers, from the left
static const Pref<QStringList> columnSort{"listViewSortOrder"}; // "+name", "-size": the latest click first
static constexpr int narrowestColumn = 36, widestColumn = 4000;
static const SortDescriptor byName{"name"};

// A missing or unreadable width counts as 0 and gives the column's initial width. Others are kept
// in range: 20 becomes 36, and 5000 becomes 4000.
static int storedWidth(int column) // for text of the default size
{
    const ListColumn &entry = listColumns()[column];
    const int width = columnWidths.get().value(entry.identifier).toInt();
    return width > 0 ? std::clamp(width, narrowestColumn, widestColumn) : entry.width;
}

ListHeader::ListHeader(KVOutlineView &outline, const ListModel &model)
    : QObject(&outline)
    , m_outline(outline)
    , m_model(model)
{
    QHeaderView &header = *outline.header();
    header.setStretchLastSection(false);
    header.setSectionsMovable(true);
    // restore() relies on this: it fills the places from 1 on and never touches the name at place
    // 0.
    header.setFirstSectionMovable(false);
    header.setSectionsClickable(true);
    header.setSortIndicatorShown(true);
    header.setMinimumSectionSize(narrowestColumn);
    header.setMaximumSectionSize(widestColumn);
    setUpCells();
    // Must run before followPeople(). Otherwise each resize and move made here would be stored as
    // if people had done it, and a half-restored order would replace the stored one.
    restore();
    showColumns();
    followPeople();
    followPreferences();
    outline.installEventFilter(this);
}

void ListHeader::setUpCells()
{
    // One cell serves all date columns, and another all size columns.
    auto *dates = new KVDateTableCell(&m_outline);
    auto *sizes = new KVSizeTableCell(&m_outline);
    m_outline.setItemDelegateForColumn(ListModel::nameColumn, new VXImageAndTextCell(&m_outline));
    for (int column = 0; column < m_model.columnCount(); ++column) {
        if (m_model.isRatingColumn(column))
            m_outline.setItemDelegateForColumn(column, new RatingCell(&m_outline));
        else if (m_model.getter(column).kind() == ItemGetter::Kind::Date)
            m_outline.setItemDelegateForColumn(column, dates);
        else if (m_model.getter(column).kind() == ItemGetter::Kind::Size)
            m_outline.setItemDelegateForColumn(column, sizes);
    }
}

// Stored widths are for text of the default size, so they are scaled to the outline's current font
// here. saveWidth() does the reverse.
int ListHeader::widthOf(int column) const
{
    return widthForText(storedWidth(column), m_outline.font());
}

bool ListHeader::eventFilter(QObject *outline, QEvent *event)
{
    if (event->type() == QEvent::FontChange) { // other events still arrive while the list is being deleted
        QHeaderView &header = *m_outline.header();
        for (int column = 0; column < header.count(); ++column)
            header.resizeSection(column, widthOf(column));
    }
    return QObject::eventFilter(outline, event);
}

void ListHeader::restore()
{
    QHeaderView &header = *m_outline.header();
    for (int column = 0; column < header.count(); ++column)
        header.resizeSection(column, widthOf(column));
    int place = ListModel::nameColumn + 1;
    // The test skips unknown identifiers, whose visual index is -1, as well as the name and
    // repeated entries, which stand before the next free place. With A, B, C at places 1 to 3 and
    // "C", "C", "B" stored, C moves to 1, the second C is skipped, B moves to 2, and A ends up at
    // 3. Columns that aren't stored follow in their initial order.
    for (const QString &identifier : columnOrder.get()) {
        if (const int from = header.visualIndex(listColumnNamed(identifier)); from >= place)
            header.moveSection(from, place++);
    }
    // "-size" becomes the key "size", descending. Entries for unknown columns are dropped, so each
    // key in m_clicked belongs to a column.
    for (const QString &text : columnSort.get()) {
        if (listColumnNamed(text.mid(1)) >= 0)
            m_clicked.append({text.mid(1), text.startsWith('+')});
    }
}

void ListHeader::followPeople()
{
    QHeaderView *header = m_outline.header();
    connect(header, &QHeaderView::sectionClicked, this, &ListHeader::sortBy);
    connect(header, &QHeaderView::sectionMoved, this, &ListHeader::saveOrder);
    // Widths that this class applies itself, such as after a font change, equal widthOf() and so
    // aren't stored again.
    connect(header, &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        // Qt also reports a new width when a column is hidden or shown.
        if (width > 0 && width != widthOf(column))
            saveWidth(column, width);
    });
    header->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(header, &QWidget::customContextMenuRequested, this, [this, header](const QPoint &position) {
        // popup() returns at once, so the menu has to outlive this function; it deletes itself
        // when it closes.
        auto *menu = new QMenu(header);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        prepareMenu(*menu);
        menu->addSeparator();
        Commands::addTo(menu, Text::MenuViewSettings(), "viewShowViewSettings");
        menu->popup(header->viewport()->mapToGlobal(position));
    });
}

void ListHeader::followPreferences()
{
    Prefs::sortFoldersTogether.observe(this, [this] { Q_EMIT sortMayHaveChanged(); });
    // The name is left out because it has no preference key. The observers keep references to the
    // columns, so the storage behind listColumns() must outlive them.
    for (const ListColumn &column : listColumns().subspan(1)) {
        column.preference().observe(this, [this, &column] {
            // Switching off the column clicked last discards all sort steps, and the list is
            // sorted by name again. An earlier step stays in m_clicked; shownSort() leaves it out
            // until its column is shown again.
            if (!column.isSwitchedOn() && !m_clicked.isEmpty()
                && m_clicked.first().key == column.identifier) {
                m_clicked.clear();
                saveSort();
            }
            // Before the signal, because sortDescriptors() looks at which columns are hidden.
            showColumns();
            Q_EMIT sortMayHaveChanged();
        });
    }
}

void ListHeader::saveWidth(int column, int width) const
{
    // The map holds the widths of all columns, so it is read, changed in one entry and written
    // back whole.
    QVariantMap widths = columnWidths.get();
    widths.insert(listColumns()[column].identifier, widthWithoutGrowth(width, m_outline.font()));
    columnWidths.set(widths);
}

void ListHeader::saveOrder() const
{
    QStringList identifiers;
    // Hidden columns are included, so they come back at their old place when they are shown again.
    for (int place = 0; place < m_outline.header()->count(); ++place)
        identifiers.append(listColumns()[m_outline.header()->logicalIndex(place)].identifier);
    columnOrder.set(identifiers);
}

void ListHeader::saveSort() const
{
    QStringList entries;
    for (const SortDescriptor &step : m_clicked)
        entries.append((step.ascending ? '+' : '-') + step.key);
    columnSort.set(entries);
}

void ListHeader::sortBy(int column)
{
    constexpr int tooManySteps = 5, stepsKept = 3;
    const QString key = listColumns()[column].identifier;
    // Taken from shownSort() and not from m_clicked, so that a click reverses what people see. If
    // nothing has been clicked yet, the list is sorted by name, and a first click on the name
    // reverses it. It must be read before m_clicked changes.
    const SortDescriptor latest = shownSort().first();
    // When people click a size, date or rating, they want the largest, newest or best first.
    const bool ascending =
        latest.key == key ? !latest.ascending : m_model.getter(column).kind() == ItemGetter::Kind::Text;
    // A key occurs only once: clicking an earlier column again moves it to the front.
    m_clicked.removeIf([&](const SortDescriptor &step) { return step.key == key; });
    m_clicked.prepend({key, ascending});
    // Up to four steps are kept, and the fifth cuts the list to three: after clicks on A, B, C, D
    // and E, the steps E, D, C remain.
    if (m_clicked.size() >= tooManySteps)
        m_clicked.resize(stepsKept);
    saveSort();
    showColumns();
    Q_EMIT sortMayHaveChanged();
}

void ListHeader::setRoot(const ItemRef &root)
{
    m_root = root;
    showColumns();
}

void ListHeader::showColumns()
{
    for (int column = 0; column < m_model.columnCount(); ++column) {
        const ListColumn &entry = listColumns()[column];
        m_outline.setColumnHidden(column, !entry.isShownFor(m_root.get()));
    }
    // Only after the loop above, because shownSort() skips the columns that are hidden now.
    const SortDescriptor latest = shownSort().first();
    m_outline.header()->setSortIndicator(
        listColumnNamed(latest.key), latest.ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
}

// Never empty, and only with columns that people can see.
SortDescriptors ListHeader::shownSort() const
{
    const auto isHidden = [this](const SortDescriptor &step) {
        return m_outline.isColumnHidden(listColumnNamed(step.key));
    };
    // With "-size", "+label" clicked, hiding the label column leaves "-size", but hiding the size
    // column gives the name alone. m_clicked itself doesn't change, so a column that is hidden
    // only for this root sorts again under another.
    if (m_clicked.isEmpty() || isHidden(m_clicked.first()))
        return {byName};
    SortDescriptors order = m_clicked;
    order.removeIf(isHidden);
    return order;
}

SortDescriptors ListHeader::sortDescriptors() const
{
    SortDescriptors order = shownSort();
    // Only the latest click then counts, followed by the name. shownSort() is never empty, so this
    // can only shorten the order.
    if (Prefs::sortFoldersTogether.get())
        order.resize(1);
    // The name is the last sort key, so that equal items keep a fixed order. Further keys are useless after
    // it, because almost no names are equal.
    const auto name = std::ranges::find(order, byName.key, &SortDescriptor::key);
    // "-size" becomes "-size", "+name", while "-size", "+name", "+label" loses its last key.
    if (name == order.end())
        order.append(byName);
    else
        order.erase(name + 1, order.end());
    return withFoldersTogether(order);
}

static QString menuTitleOf(const ListColumn &column)
{
    // Qt takes a single "&" in a menu title as the mark of a shortcut letter.
    return column.title().replace('&', "&&"); // people choose the names of the extra fields
}

void ListHeader::prepareMenu(QMenu &menu) const
{
    using enum ListColumn::Group;
    const auto addColumns = [this](QMenu &to, ListColumn::Group group) {
        for (const ListColumn &column : listColumns().subspan(1)) {
            if (column.group != group)
                continue;
            QAction *action =
                to.addAction(menuTitleOf(column), [&column](bool on) { column.preference().set(on); });
            action->setCheckable(true);
            action->setChecked(column.isSwitchedOn());
            // A column that doesn't suit the root is greyed out but keeps its check mark, which
            // shows the preference and not whether the column is visible.
            action->setEnabled(column.suits(m_root.get()));
        }
    };
    addColumns(menu, General);
    menu.addSeparator();
    for (const ListColumn::Group group : {Media, ID3, EXIF, IPTC, Catalog}) {
        QMenu &submenu = *menu.addMenu(titleOfColumns(group));
        addColumns(submenu, group);
        submenu.addSeparator();
        submenu.addAction(Text::ShowAll(), [group] { enableAllColumns(group, true); });
        submenu.addAction(Text::HideAll(), [group] { enableAllColumns(group, false); });
    }
}

void ListHeader::addSubmenus(QMenu &menu)
{
    menu.addSeparator();
    QMenu &sorting = *menu.addMenu(Text::SortBy());
    const QHeaderView &header = *m_outline.header();
    // Goes by place and not by column number, so the entries stand in the same order as the titles
    // in the header.
    for (int place = 0; place < header.count(); ++place) {
        const int column = header.logicalIndex(place);
        if (header.isSectionHidden(column))
            continue;
        // Works like a click on the title, so choosing the checked entry again reverses the order.
        QAction *action =
            sorting.addAction(menuTitleOf(listColumns()[column]), this, [this, column] { sortBy(column); });
        action->setCheckable(true);
        action->setChecked(column == header.sortIndicatorSection());
    }
    prepareMenu(*menu.addMenu(Text::Columns()));
}
