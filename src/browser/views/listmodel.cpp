/*
 * Supplies the cells of the list view, with one column for each entry of listColumns() and the
 * same numbering in both. data() finds the row's item and hands each role to a helper, or to
 * VXItemModel if the role needs nothing special here. Sizes, dates and ratings leave valueOf() as
 * plain values, because the cells that ListHeader installs format them.
 */
#include "browser/views/listmodel.h"

#include "browser/navigation/browserprefs.h"
#include "browser/views/listcolumns.h"
#include "browser/views/rowviewcontroller.h"
#include "catalog/items/itemgetters.h"
#include "core/text/safetexts.h"
#include "search/duplicates/duplicateitems.h"
#include "typing/editeditems.h"

// The special columns are looked up once. One that doesn't exist gets -1, which matches no column.
ListModel::ListModel(QObject *parent)
    : VXItemModel(parent)
    , m_ratingColumn(listColumnNamed("starRatingString"))
    , m_labelColumn(listColumnNamed("label"))
    , m_mediaColumn(listColumnNamed("mediaInfoSortObject"))
    , m_countColumn(listColumnNamed("CATNumFilesFolders"))
{
    // getter() dereferences these pointers unchecked, so each identifier in listColumns() must
    // name an ItemGetter.
    for (const ListColumn &column : listColumns())
        m_getters.push_back(ItemGetter::named(QString(column.identifier)));
}

QVariant ListModel::valueOf(const VextalItem &item, int column) const
{
    if (column == nameColumn)
        return listedNameOf(item);
    // An empty value marks an item that can't be rated, unlike a rating of 0.
    if (column == m_ratingColumn)
        return item.canHaveRating() ? item.rating() : QVariant();
    if (column == m_labelColumn && item.currentLabelIndex() == 0)
        return {};
    // A duplicate shows the number of its copies if it can expand, and otherwise nothing. Other
    // items go on to the getter below.
    if (column == m_countColumn) {
        if (const auto *duplicate = dynamic_cast<const VextalItemDuplicate *>(&item))
            return duplicate->canExpand() ? duplicate->twins() : QVariant();
    }
    const ItemGetter::Kind kind = getter(column).kind();
    const bool isFormattedByCell = kind == ItemGetter::Kind::Size || kind == ItemGetter::Kind::Date;
    if (isFormattedByCell)
        return getter(column).value(item);
    const bool isPlace = listColumns()[column].roots == ListColumn::Roots::OfManyPlaces;
    return isPlace ? shownName(getter(column).text(item)) : getter(column).text(item);
}

// The cells turn sizes, dates and ratings into text.
QString ListModel::spokenTextOf(const VextalItem &item, int column) const
{
    const QVariant value = valueOf(item, column);
    // The number of a duplicate's copies doesn't come from the getter, so it is spoken as it
    // stands. A rating of 3, in contrast, is replaced by the getter's text.
    const bool isWrittenByCell =
        value.isValid() && value.typeId() != QMetaType::QString && column != m_countColumn;
    return isWrittenByCell ? getter(column).text(item) : value.toString();
}

QVariant ListModel::alignmentOf(int column) const
{
    const ItemGetter::Kind kind = getter(column).kind();
    // Ratings and the media column stay on the left even if their values are numbers.
    const bool isNumber = kind == ItemGetter::Kind::Size
        || (kind == ItemGetter::Kind::Number && column != m_ratingColumn && column != m_mediaColumn);
    return int(Qt::AlignVCenter | (isNumber ? Qt::AlignRight : Qt::AlignLeft));
}

QVariant ListModel::data(const QModelIndex &index, int role) const
{
    const ItemRef item = itemAt(index);
    const int column = index.column();
    if (!item)
        return {};
    if (role == Qt::DisplayRole)
        return valueOf(*item, column);
    // Editing starts from the getter's text and not from valueOf(), which alters or blanks some
    // values for display. A comment that still waits in EditedItems goes before the getter's, so
    // that editing again continues from the latest text.
    if (role == Qt::EditRole && column != nameColumn) {
        const bool isComment = listColumns()[column].editedString == StringType::Comment;
        const auto comment =
            isComment ? EditedItems::waitingValue(item, &TypedChange::comment) : std::nullopt;
        return comment.value_or(getter(column).text(*item));
    }
    if (role == Qt::AccessibleTextRole)
        return spokenTextOf(*item, column);
    if (role == Qt::TextAlignmentRole)
        return alignmentOf(column);
    if (role == Qt::BackgroundRole
        && (column == m_labelColumn || (column == nameColumn && Prefs::colorLabelOnName.get()))) {
        const QColor color = item->labelColor();
        // An empty value leaves the cell with its usual background.
        return color.isValid() ? color : QVariant();
    }
    return VXItemModel::data(index, role);
}

QVariant ListModel::headerData(int column, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || column < 0 || column >= columnCount())
        return {};
    if (role == Qt::DisplayRole)
        return listColumns()[column].title();
    return role == Qt::TextAlignmentRole ? alignmentOf(column) : QVariant();
}

bool ListModel::isEditable(const VextalItem &item, int column) const
{
    // Applies to all columns: where the name can't be changed, the comment can't be either.
    if (!canBeRenamedInLists(item))
        return false;
    const ListColumn &edited = listColumns()[column];
    if (edited.group == ListColumn::Group::Catalog && !item.isCatalog())
        return false;
    // The name is tested separately because it is written by renaming and not through
    // editedString.
    return column == nameColumn || edited.editedString != 0;
}
