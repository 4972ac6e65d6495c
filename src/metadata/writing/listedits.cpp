/*
 * Applies changes of people, albums and annotations to the places in XMP and IPTC that hold them.
 * Each edit first works out which entries the file shows, then the list that should result, and
 * hands the difference to the XMP and IPTC edits in EditedMetadata. For people and annotations,
 * the entries that were seen may differ from those in the file, so that earlier difference is
 * written along with the new change. Nothing is saved here.
 */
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
// Ignores case and keeps the order of what remains, so "ann" in `removed` takes out each "Ann".
QStringList withoutThese(QStringList list, const QStringList &removed)
{
    list.removeIf([&](const QString &entry) { return removed.contains(entry, Qt::CaseInsensitive); });
    return list;
}

void removeFrom(
    const XmpMeta &meta, const char *schema, const char *name, const QStringList &removed, XmpEdit &edit)
{
    // An unchanged list isn't set, so a place without the list doesn't get an empty one.
    const QStringList old = meta.items(schema, name), kept = withoutThese(old, removed);
    if (kept != old)
        edit.setList(schema, name, kept);
}

// Faces with one of `namesThatStay` keep it even if the person is removed.
void editPeopleInXmp(const QStringList &inFile, const QStringList &people,
    const std::function<QString(const QString &)> &newName, EditedMetadata &edited)
{
    const XmpMeta &meta = edited.meta;
    XmpEdit &edit = *edited.xmp;
    const QStringList removed = withoutThese(inFile, people);
    // People who are listed only in other places stay there. Readers prefer the spelling in PersonInImage.
    const QStringList own = meta.items(iptcExtension, "PersonInImage");
    // If PersonInImage has Ann and another list has Ann and Bob, adding Cy writes Ann and Cy here,
    // and Bob stays where he is. The comparison below respects case, so a new spelling "bob" does
    // get into PersonInImage.
    const QStringList elsewhere = withoutThese(xmpGetPersonsList(meta, XmpListSize::Whole), own);
    QStringList named = people;
    if (!edited.change.people.replaces)
        named.removeIf([&](const QString &person) { return elsewhere.contains(person); });
    edit.setList(iptcExtension, "PersonInImage", named);
    removeFrom(meta, expressionMedia, "People", removed, edit);
    removeFrom(meta, mediaPro, "People", removed, edit);
    const QStringList namesThatStay = edited.change.listsInFile.value(facesTag).former;
    // A renamed person's faces get the new name if that name is in the final list. Faces of
    // somebody who is gone lose their name. The new name is tried first, because the old one is
    // missing from `people` after a renaming, too.
    for (const QString &person : inFile) {
        const auto isThere = [&](const QString &name) { return people.contains(name, Qt::CaseInsensitive); };
        if (const QString name = newName(person); isThere(name))
            edit.renameFaces({person}, name);
        else if (!isThere(person) && !namesThatStay.contains(person))
            edit.renameFaces({person}, {});
    }
}

// `earlier` is what people have changed only in the catalog.
void editAnnotationsInXmp(
    const XmpMeta &meta, const ListChange &earlier, const QMap<QString, QString> &annotations, XmpEdit &edit)
{
    const QStringList before = meta.items(expressionMedia, "UserFields"),
                      others = meta.items(mediaPro, "UserFields");
    // `replaced` collects the lines that have to leave the other list, beginning with those that
    // were removed earlier.
    QStringList own = changedList(before, earlier, Qt::CaseInsensitive), replaced = earlier.remove;
    for (const auto &[name, value] : annotations.asKeyValueRange()) {
        // The "=" belongs to the beginning, so that "City" doesn't match "CityCode=5".
        const auto isOfThisName = [beginning = name + '='](const QString &line) {
            return line.startsWith(beginning, Qt::CaseInsensitive);
        };
        // Each annotation is one line, so line breaks in the value become spaces.
        const QString line = name + '=' + QString(value).replace('\r', ' ').replace('\n', ' ');
        const auto old = std::ranges::find_if(own, isOfThisName);
        if (old != own.end() && !value.isEmpty())
            *old = line;
        else if (!value.isEmpty())
            own.append(line);
        // Drops further lines of the same name. With an empty value, this is also what removes
        // "City=Rome", since nothing was put in its place.
        own.removeIf([&](const QString &entry) { return isOfThisName(entry) && entry != line; });
        std::ranges::copy_if(others, std::back_inserter(replaced), isOfThisName);
        if (name.compare("Event", Qt::CaseInsensitive) == 0)
            edit.removeEvents();
    }
    if (own != before || !earlier.isEmpty()) // even an empty list hides annotations in other places
        edit.setList(expressionMedia, "UserFields", own);
    removeFrom(meta, mediaPro, "UserFields", replaced, edit);
}
}

// Older programs list the people in a photo in the IPTC field for contacts. That field is updated only if it
// had the same people as XMP.
void editPeople(EditedMetadata &edited)
{
    const QString twin = iptcContactsTag();
    const QStringList inXmp = xmpGetPersonsList(edited.meta, XmpListSize::Whole),
                      contacts = edited.iptc->values(twin);
    // An empty PersonInImage counts, too: it says that nobody is shown, so the contacts must not
    // reappear.
    const bool hidesContacts = !inXmp.isEmpty() || edited.meta.has(iptcExtension, "PersonInImage");
    const QStringList inFile = hidesContacts ? inXmp : contacts;
    const QStringList seen = edited.seenList(edited.change.seenLists.people, inFile);
    const ListChange change = edited.change.people.forList(seen, Qt::CaseInsensitive);
    const QStringList people = changedList(seen, change, Qt::CaseInsensitive);
    const QStringList missing = withoutThese(people, contacts), others = withoutThese(contacts, people);
    const bool areTheSame =
        withoutThese(contacts, inXmp).isEmpty() && withoutThese(inXmp, contacts).isEmpty();
    // If only the contacts name Ann and she is removed, they are cleared. If they name Ann and Bob
    // and only Ann is removed, they stay, and the new list in XMP hides them.
    const bool showsNobodyElse = inXmp.isEmpty() && people.isEmpty();
    if (edited.place.isInside() && (areTheSame || showsNobodyElse))
        edited.iptc->changeList(twin, edited.changeOf(twin, {.add = missing, .remove = others}));
    // People may have renamed somebody only in the catalog before.
    const ListChange earlier = differenceOf(inFile, seen);
    // Follows both renamings in order: if the file has "Ann", the catalog had "Anna" and the
    // change makes it "Anne", faces of "Ann" become "Anne".
    const auto newName = [&](const QString &person) {
        const QString name = earlier.entryAfter(person, Qt::CaseInsensitive);
        return change.entryAfter(name, Qt::CaseInsensitive);
    };
    if (people != inFile || (people.isEmpty() && !seen.isEmpty())) // even an empty list hides those people
        editPeopleInXmp(inFile, people, newName, edited);
}

QMap<QString, QStringList> peopleLists(const EditedMetadata &edited)
{
    // The keys have to match the tags that editPeople and editPeopleInXmp look up when an edit is
    // taken back.
    return {
        {facesTag, edited.xmp->namesOfFaces()}, {iptcContactsTag(), edited.iptc->values(iptcContactsTag())}};
}

void editAlbums(EditedMetadata &edited)
{
    const XmpMeta &source = edited.metaWith([](const XmpMeta &meta) {
        return meta.has(expressionMedia, "CatalogSets") || meta.has(mediaPro, "CatalogSets");
    });
    const QStringList shown = xmpGetCatalogSetList(source, XmpListSize::Whole);
    const QStringList albums = changedList(shown, edited.change.albums, Qt::CaseInsensitive);
    if (albums == shown)
        return;
    edited.xmp->setList(expressionMedia, "CatalogSets", albums);
    // The full list is in the first place now, so the second one only loses the removed albums.
    removeFrom(edited.meta, mediaPro, "CatalogSets", withoutThese(shown, albums), *edited.xmp);
}

void editAnnotations(EditedMetadata &edited)
{
    const QStringList inFile = xmpGetCustomFieldsList(edited.meta);
    const QStringList seen = edited.seenList(edited.change.seenLists.annotations, inFile);
    // The difference between file and catalog goes along, or annotations changed only in the
    // catalog would be missing from the new list.
    editAnnotationsInXmp(edited.meta, differenceOf(inFile, seen), edited.change.annotations, *edited.xmp);
}
