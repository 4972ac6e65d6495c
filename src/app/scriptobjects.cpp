#include "app/scriptobjects.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/itemsetters.h"
#include "catalog/entries/itempaths.h"
#include "catalog/items/containers.h"
#include "catalog/items/itemgetters.h"
#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/results.h"
#include "search/found/founditems.h"

#include <QRegularExpression>

namespace Script {
namespace {
struct Key {
    const char *name;
    QVariant (*get)(const VextalItem &item, int code);
    int code = 0;
};

struct VXAnnotation {
    ItemRef item;
    QString name;
};
}

static QVariant catalogString(const VextalItem &catalog, int selector)
{
    return dbGetCatalogString(catalog.catalogID(), CatalogString::Code(selector));
}

static QVariant catalogNumber(const VextalItem &catalog, int selector)
{
    return qint64(dbGetCatalogIntegerData(catalog.catalogID(), CatalogNumber::Code(selector)));
}

static QVariant catalogDate(const VextalItem &catalog, int selector)
{
    const quint64 seconds = dbGetCatalogIntegerData(catalog.catalogID(), CatalogNumber::Code(selector));
    if (seconds == 0 || (catalog.isAudioCD() && selector != CatalogNumber::Updated))
        return {};
    return convMacDateTimeToCFDateRef(MacSeconds(seconds));
}

static const Key catalogKeys[] = {
    {"catID", [](const VextalItem &item, int) { return QVariant(qint64(item.catalogID())); }},
    {"UUID", [](const VextalItem &item, int) { return QVariant(dbGetCatalogUUID(item.catalogID())); }},
    {"POSIXPath", [](const VextalItem &item, int) { return QVariant(catalogStartPath(item.catalogID())); }},
    {"isAudioCD", [](const VextalItem &item, int) { return QVariant(item.isAudioCD()); }},
    {"size", catalogNumber, CatalogNumber::UsedSize},
    {"catNumberOfFiles", catalogNumber, CatalogNumber::Files},
    {"catNumberOfFolders", catalogNumber, CatalogNumber::Folders},
    {"volSize", catalogNumber, CatalogNumber::VolumeSize},
    {"freeSpace", catalogNumber, CatalogNumber::FreeSpace},
    {"creationDate", catalogDate, CatalogNumber::Created},
    {"modificationDate", catalogDate, CatalogNumber::Modified},
    {"lastUpdateDate", catalogDate, CatalogNumber::Updated},
    {"fileSystemString", catalogString, CatalogString::FileSystem},
    {"mediaTypeString", catalogString, CatalogString::MediaType},
    {"volName", catalogString, CatalogString::VolumeName},
    {"catSerialString", catalogString, CatalogString::SerialNumber},
    {"catLocation", catalogString, CatalogString::Location},
    {"hardwareSerialString", catalogString, CatalogString::DiskSerialNumber},
};

// Values in addition to those of ItemGetter.
static const Key itemKeys[] = {
    {"isFolder", [](const VextalItem &item, int) { return QVariant(item.isFolder()); }},
    {"POSIXPath", [](const VextalItem &item, int) { return QVariant(item.POSIXPathIfOnline()); }},
};

static ItemRef itemInCatalog(quint32 catalogID, quint32 itemID)
{
    const CatalogRef catalog = CatalogList::singleton().find(catalogID);
    if (!catalog)
        return {};
    if (itemID == 0)
        return VextalItem::itemWithCatalog(catalogID);
    ItemData data;
    return catalog->load(&data) == 0 && data.record(itemID) ? VextalItem::itemWithCatItem(catalogID, itemID)
                                                            : nullptr;
}

bool isMissingFile(const QString &uniqueID)
{
    static const QRegularExpression form("^VX(?:CatITEM|Anno)-(\\d+)-([1-9]\\d*)");
    const QRegularExpressionMatch match = form.match(uniqueID);
    const CatalogRef catalog = CatalogList::singleton().find(match.capturedView(1).toUInt());
    ItemData data;
    return match.hasMatch() && catalog && catalog->load(&data) == 0
        && !data.record(match.capturedView(2).toUInt());
}

ItemRef itemOf(const QString &uniqueID)
{
    static const QRegularExpression form(
        "^(?:VXCatalog-(\\d+)|VX(CatITEM|FoundItem)-(\\d+)-(\\d+)|VXALB-(\\d+))$");
    const QRegularExpressionMatch match = form.match(uniqueID);
    const auto number = [&](int group) { return match.capturedView(group).toUInt(); };
    if (!match.hasMatch())
        return {};
    if (match.hasCaptured(1))
        return itemInCatalog(number(1), 0);
    if (match.hasCaptured(5)) {
        const ItemRef album = VextalItem::itemCreateMetaItem(ItemClass::Album, number(5));
        return album->name().isNull() ? nullptr : album;
    }
    if (match.captured(2) == "CatITEM")
        return itemInCatalog(number(3), number(4));
    const ItemRef hit = VextalItem::itemWithFoundItem(number(3), number(4));
    return hit->isLooseFile() || !hit->realToken().isNull() ? hit : nullptr;
}

static std::optional<VXAnnotation> annotationOf(const QString &uniqueID)
{
    static const QRegularExpression form("^VXAnno-(\\d+)-(\\d+)-(.+)$");
    const QRegularExpressionMatch match = form.match(uniqueID);
    const ItemRef item = itemInCatalog(match.capturedView(1).toUInt(), match.capturedView(2).toUInt());
    return item ? std::optional(VXAnnotation{item, match.captured(3)}) : std::nullopt;
}

static std::optional<QVariant> valueAmong(
    std::span<const Key> keys, const VextalItem &item, const QString &name)
{
    for (const Key &key : keys) {
        if (name == key.name)
            return key.get(item, key.code);
    }
    return {};
}

static std::optional<QVariant> valueOf(const VextalItem &item, const QString &key)
{
    if (item.realToken().theClass == ItemClass::Catalog) {
        if (const auto value = valueAmong(catalogKeys, item, key))
            return value;
    }
    if (const auto value = valueAmong(itemKeys, item, key))
        return value;
    const ItemGetter *getter = ItemGetter::named(key);
    return getter ? std::optional(getter->value(item)) : std::nullopt;
}

static std::optional<QVariant> valueOf(const VXAnnotation &annotation, const QString &key)
{
    if (key == "name")
        return annotation.name;
    if (key == "content")
        return annotation.item->customFieldValue(annotation.name);
    return {};
}

std::optional<QVariant> valueOf(const QString &uniqueID, const QString &key)
{
    std::optional<QVariant> value;
    if (const ItemRef item = itemOf(uniqueID))
        value = valueOf(*item, key);
    else if (const auto annotation = annotationOf(uniqueID))
        value = valueOf(*annotation, key);

    if (value && value->typeId() == QMetaType::QDateTime)
        return value->toDateTime().toString("yyyy-MM-ddTHH:mm:ss");
    return value && !value->isValid() ? QString() : value;
}

std::optional<int> setValue(const QString &uniqueID, const QString &key, const QVariant &value)
{
    constexpr uint labels = 16;
    if (const auto annotation = annotationOf(uniqueID); annotation && key == "content") {
        const std::optional<QString> text = textOfValue(value);
        if (!text)
            return Result::BadParameter;
        ItemChange change;
        change.annotations = {{annotation->name, *text}};
        return changeItem(*annotation->item, change);
    }
    const ItemRef item = itemOf(uniqueID);
    if (!item)
        return {};
    if (value.typeId() == QMetaType::QString) {
        if (key == "name")
            return item->renameTo(value.toString());
        if (key == "comment")
            return item->setComment(value.toString());
    }
    bool isNumber = false;
    const quint64 label = value.toULongLong(&isNumber);
    if (key == "labelIndexNumber" && isNumber)
        return label < labels ? item->setLabelIndex(int(label)) : Result::BadParameter;
    const std::optional<Result> result = setItemValue(*item, key, value);
    return result ? std::optional<int>(*result) : std::nullopt;
}

// Creates only the items on this page.
template <typename Name>
static QStringList pageOf(quint64 size, const Page &page, const Name &nameAt)
{
    QStringList names;
    for (quint64 i = page.first; i < std::min(size, page.first + page.count); ++i)
        names << nameAt(i);
    return names;
}

QStringList uniqueIDs(const ItemList &items, const Page &page)
{
    QStringList names = pageOf(items.size(), page, [&](quint64 i) { return items[i]->uniqueID(); });
    names.removeAll({}); // kinds of items that scripts don't know
    return names;
}

QStringList catalogList(const Page &page)
{
    const CatalogList::List catalogs = CatalogList::singleton().all();
    return pageOf(catalogs.size(), page,
        [&](quint64 i) { return VextalItem::itemWithCatalog(catalogs[i]->id())->uniqueID(); });
}

QStringList foundItemList(const Page &page)
{
    const std::vector<quint32> hits = dbGetAllFoundItems();
    return pageOf(
        hits.size(), page, [&](quint64 i) { return VextalItem::itemWithFoundItem(0, hits[i])->uniqueID(); });
}

static QStringList allFilesOfCatalog(quint32 id, const Page &page)
{
    ItemData data;
    if (const CatalogRef catalog = CatalogList::singleton().find(id))
        catalog->load(&data);
    return pageOf(data.count(), page, [&](quint64 i) {
        return VextalItem(dbGetCatItemToken(id, data.recordAt(i)->id), {}, data.recordAt(i)->isFolder())
            .uniqueID();
    });
}

static QStringList annotationsOf(const VextalItem &item, const Page &page)
{
    const pmrToken token = item.realToken();
    const QStringList names = item.Annotations();
    return pageOf(names.size(), page,
        [&](quint64 i) { return QString("VXAnno-%1-%2-").arg(token.catID).arg(token.catItemID) + names[i]; });
}

std::optional<QStringList> elementsOf(const QString &uniqueID, const QString &key, const Page &page)
{
    const ItemRef shown = itemOf(uniqueID);
    if (!shown)
        return {};
    const ItemRef item = VextalItem::itemWithPMRToken(shown->realToken());
    if (key == "allFiles")
        return item->isCatalog() ? allFilesOfCatalog(item->catalogID(), page)
                                 : uniqueIDs(item->allFiles(), page);
    if (key == "subNodes")
        return uniqueIDs(contentsOf(*item), page);
    if (key == "Annotations")
        return annotationsOf(*item, page);
    return {};
}
}
