/*
 * Supplies the fields of a row and the texts that screen readers speak for them. Values come from
 * valueOf(), which data() hands out for display, spokenTextOf() puts into words, and
 * annotationsOf() checks to see which extra fields of a catalog are filled. Columns from
 * FirstAnnotation on hold chosen annotations for files but extra fields for catalogs. The list of
 * annotations stays empty until readAnnotations() runs, and changes only there.
 */
#include "browser/details/detailsmodel.h"

#include "browser/views/rowviewcontroller.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "controls/look/appearance.h"
#include "core/text/common.texts.h"
#include "core/text/stringutils.h"
#include "core/values/datedetail.h"
#include "typing/editeditems.h"

static constexpr int extraFieldsOfCatalog = 4;

bool showsCatalog(const VextalItem &item)
{
    return item.realToken().theClass == ItemClass::Catalog;
}

static bool showsFile(const VextalItem &item)
{
    return (item.isCatalogItem() || item.isFoundItem()) && !showsCatalog(item);
}

void DetailsModel::readAnnotations()
{
    m_annotations.clear();
    // Places without a choice stay in the middle as empty entries, so that the others keep their
    // position; at the end they would just take room. With places 1 and 3 chosen, the list has 3
    // entries.
    for (int place = 1; place <= Prefs::detailsAnnotationCount; ++place)
        m_annotations << AnnotationSelector::named(Prefs::detailsAnnotation(place).get());
    while (!m_annotations.isEmpty() && !m_annotations.last())
        m_annotations.removeLast();
}

int DetailsModel::annotationsOf(const VextalItem &item) const
{
    if (showsFile(item))
        return int(m_annotations.size());
    // Ends at the last filled field, which can be more than the number of filled ones: if the
    // first and third have text, 3 lines are needed. Other items get 0.
    int used = 0;
    for (int field = 0; field < extraFieldsOfCatalog && showsCatalog(item); ++field) {
        if (!valueOf(item, FirstAnnotation + field).toString().isEmpty())
            used = field + 1;
    }
    return used;
}

// The pointer leads into m_annotations, so it mustn't be kept beyond the next readAnnotations().
const AnnotationSelector *DetailsModel::annotation(const VextalItem &item, int column) const
{
    const int place = column - FirstAnnotation;
    return showsFile(item) && place >= 0 && place < m_annotations.size() && m_annotations[place]
        ? &*m_annotations[place]
        : nullptr;
}

static QString similarityText(float percent)
{
    return QString::asprintf("%.2f%%", double(percent));
}

// Uses strong colors that suit the background, since plain yellow can't be read on white.
static QColor similarityColor(float percent)
{
    // A limit belongs to the higher group: 80 is green, 79.9 and 60 are orange, and 59.9 is
    // yellow.
    constexpr float high = 80, middle = 60;
    const bool isDark = KVAppearance::singleton().useDarkMode();
    if (percent >= high)
        return isDark ? QColor(0x30db5b) : QColor(0x248a3d);
    if (percent >= middle)
        return isDark ? QColor(0xffb340) : QColor(0xc93400);
    return isDark ? QColor(0xffd426) : QColor(0x8f6a00);
}

// Returns nothing if there is no media information, because it would only repeat the size.
static QString mediaInfoOf(const VextalItem &item)
{
    // If the information equals the size text, the item's filekind() takes its place.
    const QString info = item.objectInfoString();
    return info == item.stringForType(StringType::Size) ? item.filekind() : info;
}

QVariant DetailsModel::valueOf(const VextalItem &item, int column) const
{
    const bool isTrack = item.isAudioTrack();
    switch (column) {
    case Name:
        return listedNameOf(item);
    case Rating:
        // An invalid value, unlike a rating of 0, makes DetailsCell leave no room for stars.
        return showsFile(item) && item.canXMP() ? item.rating() : QVariant();
    case Size:
        return isTrack ? QString() : item.stringForType(StringType::Size);
    case Created:
        return isTrack ? QVariant() : item.creationDate();
    case Modified:
        return isTrack ? QVariant() : item.modificationDate();
    case MediaInfo:
        return showsCatalog(item) ? QString() : mediaInfoOf(item);
    case Comment:
        // Comes before the check for a catalog, so a similarity is returned for found catalogs,
        // too.
        if (const std::optional<float> similarity = item.similarity())
            return similarityText(*similarity);
        return showsCatalog(item) ? QString() : item.comment();
    default:
        // The extra fields are addressed by consecutive codes, so column FirstAnnotation + 2 gives
        // Extra1 + 2.
        if (showsCatalog(item) && column < FirstAnnotation + extraFieldsOfCatalog)
            return item.stringForType(StringType::Code(StringType::Extra1 + column - FirstAnnotation));
        const AnnotationSelector *chosen = annotation(item, column);
        return chosen ? chosen->text(item) : QString();
    }
}

QString DetailsModel::spokenTextOf(const VextalItem &item, int column) const
{
    const QVariant value = valueOf(item, column);
    if (column == Rating)
        return value.toInt() > 0 ? ratingString(value.toInt()) : QString();
    if (column == Created || column == Modified)
        return value.toDateTime().isValid()
            ? headerData(column, Qt::Horizontal).toString() + ' ' + dateWithDetail(value.toDateTime(), 0)
            : QString();
    return value.toString();
}

// Everything the row shows, since people see it as a single cell.
QString DetailsModel::spokenDescriptionOf(const VextalItem &item) const
{
    QStringList parts;
    for (int column = Name + 1; column < Ground; ++column)
        parts << spokenTextOf(item, column);
    // A null string and an empty one compare equal, so this drops both kinds of fields without
    // text.
    parts.removeAll(QString());
    return parts.join(", ");
}

QVariant DetailsModel::data(const QModelIndex &index, int role) const
{
    const ItemRef item = itemAt(index);
    const int column = index.column();
    if (!item || column == Ground)
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return valueOf(*item, column);
    case Qt::EditRole:
        // The display value may be a similarity, so the editor gets the comment itself, or a typed
        // one that is still waiting.
        return column == Comment
            ? EditedItems::waitingValue(item, &TypedChange::comment).value_or(item->comment())
            : VXItemModel::data(index, role);
    case Qt::ForegroundRole: {
        const std::optional<float> similarity = column == Comment ? item->similarity() : std::nullopt;
        return similarity ? similarityColor(*similarity) : QVariant();
    }
    case Qt::BackgroundRole: {
        const QColor label = column == Name ? item->labelColor() : QColor();
        return label.isValid() ? label : QVariant();
    }
    case Qt::AccessibleTextRole:
        return spokenTextOf(*item, column);
    case Qt::AccessibleDescriptionRole:
        return column == Name ? spokenDescriptionOf(*item) : QVariant();
    case Qt::ToolTipRole: {
        // The row may show a date shortened or not at all, so the tool tip gives it in full.
        if (column == Created || column == Modified)
            return spokenTextOf(*item, column);
        const AnnotationSelector *chosen = annotation(*item, column);
        return chosen ? chosen->helpTag(*item) : QVariant();
    }
    default:
        return VXItemModel::data(index, role);
    }
}

QVariant DetailsModel::headerData(int column, Qt::Orientation orientation, int role) const
{
    // Must follow the order of Column from Name to Comment, because the column is the index.
    static constexpr TextID titles[] = {Text::Name, Text::Rating, Text::Size, Text::Created, Text::Modified,
        Text::MediaInformation, Text::Comment};
    const bool hasTitle = orientation == Qt::Horizontal && role == Qt::DisplayRole && column >= 0
        && column < int(std::size(titles));
    return hasTitle ? titles[column]() : QVariant();
}

bool DetailsModel::isEditable(const VextalItem &item, int column) const
{
    return item.isEditable() && (column == Name || (column == Comment && !showsCatalog(item)));
}
