#include "metadata/writing/listedits.h"

#include "catalog/records/metadatafields.h"
#include "metadata/writing/editedmetadata.h"
#include "metadata/xmp/xmplists.h"

using namespace XmpSchema;

static constexpr char facesTag[] = "faces";

static QString iptcContactsTag()
{
    return metadataField(IptcText::Persons)->iptcTwin;
}

namespace {
QStringList withoutThese(QStringList list, const QStringList &removed)
{
    list.removeIf([&](const QString &entry) { return removed.contains(entry, Qt::CaseInsensitive); });
    return list;
}

void removeFrom(
    const XmpMeta &meta, const char *schema, const char *name, const QStringList &removed, XmpEdit &edit)
{
    const QStringList old = meta.items(schema, name), kept = withoutThese(old, removed);
    if (kept != old)
        edit.setList(schema, name, kept);
}

QStringList editedList(QStringList list, const ListChange &change)
{
    if (change.replaces)
        list.clear();
    for (QString &entry : list)
        entry = change.entryAfter(entry, Qt::CaseInsensitive);
    QStringList edited;
    for (const QString &entry : list + change.add)
        if (!entry.isEmpty() && !edited.contains(entry, Qt::CaseInsensitive))
            edited.append(entry);
    return edited;
}

// Faces with one of `namesThatStay` keep it even if the person is removed.
void editPeopleInXmp(const XmpMeta &meta, const QStringList &shown, const ListChange &change,
    const QStringList &namesThatStay, XmpEdit &edit)
{
    const QStringList people = editedList(shown, change);
    if (people == shown)
        return;
    const QStringList removed = withoutThese(shown, people);
    // People who are listed only in other places stay there. Readers prefer the spelling in PersonInImage.
    const QStringList own = meta.items(iptcExtension, "PersonInImage");
    const QStringList elsewhere = withoutThese(xmpGetPersonsList(meta, XmpListSize::Whole), own);
    QStringList named = people;
    if (!change.replaces)
        named.removeIf([&](const QString &person) { return elsewhere.contains(person); });
    edit.setList(iptcExtension, "PersonInImage", named);
    removeFrom(meta, expressionMedia, "People", removed, edit);
    removeFrom(meta, mediaPro, "People", removed, edit);
    for (qsizetype i = 0; change.renames && i < change.remove.size(); ++i)
        edit.renameFaces({change.remove[i]}, change.add[i]);
    edit.renameFaces(withoutThese(removed, namesThatStay), {});
}

// `inherited` are annotations that readers take from elsewhere because this XMP has none.
void editAnnotationsInXmp(const XmpMeta &meta, const QStringList &inherited,
    const QMap<QString, QString> &annotations, XmpEdit &edit)
{
    QStringList own = meta.items(expressionMedia, "UserFields") + inherited, replaced;
    const QStringList others = meta.items(mediaPro, "UserFields");
    for (const auto &[name, value] : annotations.asKeyValueRange()) {
        const auto isOfThisName = [beginning = name + '='](const QString &line) {
            return line.startsWith(beginning, Qt::CaseInsensitive);
        };
        const QString line = name + '=' + QString(value).replace('\r', ' ').replace('\n', ' ');
        const auto old = std::ranges::find_if(own, isOfThisName);
        if (old != own.end() && !value.isEmpty())
            *old = line;
        else if (!value.isEmpty())
            own.append(line);
        own.removeIf([&](const QString &entry) { return isOfThisName(entry) && entry != line; });
        std::ranges::copy_if(others, std::back_inserter(replaced), isOfThisName);
        if (name.compare("Event", Qt::CaseInsensitive) == 0)
            edit.removeEvents();
    }
    if (own != meta.items(expressionMedia, "UserFields"))
        edit.setList(expressionMedia, "UserFields", own);
    removeFrom(meta, mediaPro, "UserFields", replaced, edit);
}
}

// Older programs list the people in a photo in the IPTC field for contacts. That field is updated only if it
// had the same people as XMP.
void editPeople(EditedMetadata &edited)
{
    const QString twin = iptcContactsTag();
    const XmpMeta &source = edited.shownXmp([](const XmpMeta &meta) {
        return meta.has(iptcExtension, "PersonInImage") || !xmpGetPersonsList(meta).isEmpty();
    });
    const QStringList inXmp = xmpGetPersonsList(source, XmpListSize::Whole),
                      contacts = edited.iptc->values(twin);
    const QStringList shown = inXmp.isEmpty() ? contacts : inXmp;
    const ListChange change = edited.change.people.forList(shown, Qt::CaseInsensitive);
    const QStringList people = editedList(shown, change);
    const QStringList missing = withoutThese(people, contacts), others = withoutThese(contacts, people);
    const bool areTheSame =
        withoutThese(contacts, inXmp).isEmpty() && withoutThese(inXmp, contacts).isEmpty();
    const bool showsNobodyElse = inXmp.isEmpty() && people.isEmpty();
    if (edited.place.isInside() && (areTheSame || showsNobodyElse))
        edited.iptc->changeList(
            twin, edited.changeOf(twin, {.add = missing, .remove = others}, inXmp.isEmpty()));
    const QStringList namesThatStay = edited.change.listsInFile.value(facesTag).former;
    editPeopleInXmp(edited.meta, shown, change, namesThatStay, *edited.xmp);
    edited.written.formerPeople = shown;
    edited.written.people = edited.listAfterwards(people, twin);
}

QMap<QString, QStringList> peopleLists(const EditedMetadata &edited)
{
    return {
        {facesTag, edited.xmp->namesOfFaces()}, {iptcContactsTag(), edited.iptc->values(iptcContactsTag())}};
}

void editAlbums(EditedMetadata &edited)
{
    const XmpMeta &source = edited.shownXmp([](const XmpMeta &meta) {
        return meta.has(expressionMedia, "CatalogSets") || meta.has(mediaPro, "CatalogSets");
    });
    const QStringList shown = xmpGetCatalogSetList(source, XmpListSize::Whole);
    const QStringList albums = editedList(shown, edited.change.albums);
    if (albums == shown)
        return;
    edited.xmp->setList(expressionMedia, "CatalogSets", albums);
    removeFrom(edited.meta, mediaPro, "CatalogSets", withoutThese(shown, albums), *edited.xmp);
}

void editAnnotations(EditedMetadata &edited)
{
    const XmpMeta &source = edited.shownXmp([](const XmpMeta &meta) {
        return meta.has(expressionMedia, "UserFields") || !xmpGetCustomFieldsList(meta).isEmpty();
    });
    const QStringList shown = xmpGetCustomFieldsList(source);
    const QStringList inherited = &source == &edited.meta ? QStringList() : shown;
    edited.written.formerAnnotations = shown.join('\n');
    editAnnotationsInXmp(edited.meta, inherited, edited.change.annotations, *edited.xmp);
    edited.written.annotations = xmpGetCustomFieldsList(edited.meta).join('\n');
}
