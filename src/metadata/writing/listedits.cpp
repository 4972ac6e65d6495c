#include "metadata/writing/listedits.h"

#include "metadata/writing/xmpedit.h"
#include "metadata/xmp/xmplists.h"

using namespace XmpSchema;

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

void editPeople(const XmpMeta &meta, const QStringList &shown, const ListChange &change,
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

void editAlbums(const XmpMeta &meta, const QStringList &shown, const ListChange &change, XmpEdit &edit)
{
    const QStringList albums = editedList(shown, change);
    if (albums == shown)
        return;
    edit.setList(expressionMedia, "CatalogSets", albums);
    removeFrom(meta, mediaPro, "CatalogSets", withoutThese(shown, albums), edit);
}

void editAnnotations(const XmpMeta &meta, const QStringList &inherited,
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
