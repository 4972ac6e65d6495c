#include "catalog/entries/bookmarks.h"

#include "catalog/entries/itemlookups.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/snapshot.h"
#include "core/base/results.h"
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"

static const QString topFolder = QStringLiteral("/");

static QString referenceName(const ItemReader &item)
{
    return item.snapshot().storedName(item.nameOnDisk());
}

QString copyXMLPersistentDataForCatItem(quint32 catalog, quint32 item)
{
    const QString uuid = dbGetCatalogUUID(catalog);
    if (uuid.isEmpty())
        return {};
    QString text = "<item>\n";
    PMRStringAppendXMLTag(text, uuid, "uuid");
    PMRStringAppendXMLTag(text, dbGetCatalogString(catalog, CatalogString::Name), "catName");
    PMRStringAppendXMLTagUInt64(text, item, "itemID");
    if (item != 0) {
        const ItemReader file(catalog, item);
        const ItemReader folder(file.snapshot(), file.parent());
        PMRStringAppendXMLTag(text, referenceName(file), "iName");
        PMRStringAppendXMLTagUInt64(text, file.record().created, "iCrRWDate");
        PMRStringAppendXMLTag(text, folder ? referenceName(folder) : topFolder, "iPFolder");
    }
    return text + "</item>\n";
}

int findCatItemForPersistentXMLData(const QString &reference, quint32 *catalog, quint32 *item)
{
    const auto number = [&](const char *tag) {
        return quint32(PMRStringGetLongLongValue(XMLTagContent(reference, tag)));
    };
    const QString uuid = XMLTagContent(reference, "uuid");
    *catalog = uuid.isEmpty() ? noID : dbGetCatIDFromUUID(uuid);
    if (*catalog == noID)
        return Result::BookmarkCatalogNotFound;

    *item = number("itemID");
    if (*item == 0)
        return Result::Ok;
    const QString name = XMLTagContent(reference, "iName");
    if (const ItemReader file(*catalog, *item); file && referenceName(file) == name)
        return Result::Ok;
    const QString folder = XMLTagContent(reference, "iPFolder");
    *item = dbFindCatalogItem(*catalog, name, folder == topFolder ? QString() : folder, number("iCrRWDate"));
    return *item == noID ? Result::BookmarkItemNotFound : Result::Ok;
}
