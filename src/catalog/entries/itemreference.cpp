/*
 * Writes references to catalog items as tagged text, reads them back, and finds the items they
 * mean in a catalog whose IDs may have changed. Values aren't escaped, so names go through
 * written() both when a reference is made and when a catalog's names are compared with it. Search
 * works in passes from the surest match to the weakest: complete matches, former names, then the
 * candidates that earlier passes have noted. The passes share the set of taken items and depend on
 * this order.
 */
#include "catalog/entries/itemreference.h"

#include "catalog/contents/formernames.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"

#include <QHash>
#include <QSet>
#include <string_view>

namespace {

// Written out, because albums can have a million references to read.
struct Tag {
    std::string_view opening, closing;
};
constexpr Tag itemTag = {"<item>", "</item>"}, uuidTag = {"<uuid>", "</uuid>"},
              catalogTag = {"<catName>", "</catName>"}, idTag = {"<itemID>", "</itemID>"},
              nameTag = {"<iName>", "</iName>"}, dateTag = {"<iCrRWDate>", "</iCrRWDate>"},
              folderTag = {"<iPFolder>", "</iPFolder>"};
constexpr char topFolder[] = "/";

void appendElement(QByteArray &text, const Tag &tag, QByteArrayView value)
{
    text.append(tag.opening).append(value).append(tag.closing).append('\n');
}

// Elements are usually in the order in which we write them, so start searching at `from`.
QByteArrayView element(std::string_view text, const Tag &tag, size_t &from)
{
    size_t start = text.find(tag.opening, from);
    if (start == text.npos)
        start = text.find(tag.opening);
    const size_t content = start + tag.opening.size();
    // If `start` is npos, `content` has wrapped around and means nothing, so it isn't used then.
    const size_t end = start == text.npos ? text.npos : text.find(tag.closing, content);
    // The result is null here, but only empty for an element without content. takeFrom() relies on
    // that difference. `from` stays as it was, so a missing element doesn't disturb the search for
    // the next one.
    if (end == text.npos)
        return {};
    from = end + tag.closing.size();
    return text.substr(content, end - content);
}

// Values aren't escaped. If one contains what looks like a closing tag, it's changed before it's stored or
// compared.
QByteArray written(QByteArray value)
{
    // The slash becomes a space: "AC</DC" is stored as "AC< DC".
    return value.contains("</") ? value.replace("</", "< ") : value;
}

// Names in another encoding are converted to UTF-8, so that references can be compared byte by
// byte with any catalog.
QByteArray nameForReference(const ItemReader &item)
{
    QByteArrayView name = item.field(ItemField::NameOnDisk);
    if (name.isEmpty())
        name = item.field(ItemField::Name);
    return written(item.snapshot().usesUtf8() ? name.toByteArray() : item.snapshot().text(name).toUtf8());
}

QByteArray folderForReference(const ItemReader &item)
{
    const ItemReader folder(item.snapshot(), item.parent());
    return folder ? nameForReference(folder) : QByteArray(topFolder);
}

// Goes through all items only once, however many references there are.
class Search {
public:
    Search(const CatalogSnapshot &catalog, std::span<const ItemReference *const> references)
        : m_catalog(catalog)
        , m_references(references)
        , m_found(references.size())
    {
    }

    std::vector<quint32> run()
    {
        for (size_t i = 0; i < m_references.size(); ++i)
            lookAtOldID(i);
        if (!m_wanted.isEmpty())
            lookAtAll();
        lookAtFormerNames();
        // What's left has no complete match and no former name, so weaker candidates can't take an
        // item from a better match any more.
        for (const QList<size_t> &left : std::as_const(m_wanted)) {
            for (const size_t i : left)
                takeSecondBest(i);
        }
        return std::move(m_found);
    }

private:
    struct InFolder {
        quint32 item = 0;
        int count = 0;
    };

    // Leaves m_wanted as it is, so this can be called while going through it. Callers remove the
    // reference themselves if a later pass must not see it.
    void take(size_t reference, quint32 item)
    {
        m_found[reference] = item;
        m_taken.insert(item);
    }

    void lookAtOldID(size_t i)
    {
        const ItemReference &wanted = *m_references[i];
        const ItemReader item(m_catalog, wanted.itemID);
        // If two references mean the same item, the second one fails the check of m_taken and has
        // to look for another item by name.
        if (item && nameForReference(item) == wanted.name && !m_taken.contains(item.id())) {
            const bool sameDate = item.record().created == wanted.created;
            const bool sameFolder = folderForReference(item) == wanted.folder;
            if (sameDate && sameFolder)
                return take(i, item.id());
            // Only noted for takeSecondBest(), because another item may still match completely.
            if (sameDate || sameFolder)
                m_underOldID.insert(i, item.id());
        }
        m_wanted[wanted.name] << i;
    }

    void lookAtAll()
    {
        // Goes through the stored fields instead of the items, so an item is read only if one of
        // its names is wanted.
        for (const flexRecord &field : m_catalog.data().fields) {
            if (field.field != ItemField::Name && field.field != ItemField::NameOnDisk)
                continue;
            const QByteArray stored = m_catalog.usesUtf8()
                ? written(QByteArray::fromRawData(field.data.data(), field.data.size()))
                : written(m_catalog.text(field.data).toUtf8());
            const auto wanted = m_wanted.find(stored);
            if (wanted == m_wanted.end() || m_taken.contains(field.id))
                continue;
            const ItemReader item(m_catalog, field.id);
            // An item that was renamed in the catalog has two name fields. Only the one that
            // nameForReference() chooses counts, or else the shown name could match a reference to
            // another file.
            if (item && nameForReference(item) == wanted.key())
                lookAt(item, *wanted);
        }
    }

    void lookAt(const ItemReader &item, QList<size_t> &wanted)
    {
        const QByteArray folder = folderForReference(item);
        const auto isWhole = [&](size_t i) {
            return m_references[i]->folder == folder && m_references[i]->created == item.record().created;
        };
        // The reference is removed at once, so a further item with the same name, folder and date
        // goes to the next such reference. Returning here also keeps a taken item from being
        // counted as a candidate for others.
        if (const auto whole = std::ranges::find_if(wanted, isWhole); whole != wanted.end()) {
            take(*whole, item.id());
            wanted.erase(whole);
            return;
        }
        for (const size_t i : std::as_const(wanted)) {
            if (m_references[i]->folder == folder) {
                InFolder &inFolder = m_inFolder[i];
                // Only the last candidate is kept. After a second one, the count is 2, and
                // takeSecondBest() ignores the folder.
                inFolder = {item.id(), inFolder.count + 1};
            }
        }
    }

    void lookAtFormerNames()
    {
        const FormerNames names(m_wanted.isEmpty() ? CatalogFields() : m_catalog.fields());
        for (QList<size_t> &left : m_wanted) {
            left.removeIf([&](size_t i) {
                const quint32 item = names.find(m_references[i]->itemID, m_references[i]->name);
                // A former name can lead to an item that doesn't exist any more or that a complete
                // match has already taken.
                const bool isFree = item && !m_taken.contains(item) && ItemReader(m_catalog, item);
                if (isFree)
                    take(i, item);
                return isFree;
            });
        }
    }

    void takeSecondBest(size_t i)
    {
        const InFolder inFolder = m_inFolder.value(i);
        // value() returns 0 or a count of 0 if nothing was noted, so both cases end up as 0 and
        // are skipped.
        for (const quint32 item : {m_underOldID.value(i), inFolder.count == 1 ? inFolder.item : 0}) {
            if (item != 0 && !m_taken.contains(item))
                return take(i, item);
        }
    }

    const CatalogSnapshot &m_catalog;
    const std::span<const ItemReference *const> m_references;
    std::vector<quint32> m_found;
    QSet<quint32> m_taken;
    QHash<QByteArray, QList<size_t>> m_wanted; // references that weren't found yet, by name
    QHash<size_t, quint32> m_underOldID;
    QHash<size_t, InFolder> m_inFolder;
};

}

void ItemReference::appendTo(QByteArray &text) const
{
    text.append("<item>\n");
    appendElement(text, uuidTag, uuid);
    appendElement(text, catalogTag, catName);
    appendElement(text, idTag, QByteArray::number(itemID));
    // For the catalog itself, takeFrom() doesn't find these elements and leaves them empty or 0,
    // just as they are in a new reference.
    if (itemID != 0) {
        appendElement(text, nameTag, name);
        appendElement(text, dateTag, QByteArray::number(created));
        appendElement(text, folderTag, folder);
    }
    text.append("</item>\n");
}

std::optional<ItemReference> ItemReference::takeFrom(QByteArrayView &text)
{
    size_t end = 0, at = 0;
    const QByteArrayView found = element({text.data(), size_t(text.size())}, itemTag, end);
    if (found.isNull())
        return {};
    // Drops everything up to the end of the item, including any text in front of it, so callers
    // can repeat this until nothing is returned.
    text = text.sliced(qsizetype(end));
    const std::string_view item(found.data(), size_t(found.size()));
    ItemReference reference;
    reference.uuid = element(item, uuidTag, at).toByteArray();
    reference.catName = element(item, catalogTag, at).toByteArray();
    reference.itemID = element(item, idTag, at).toUInt();
    reference.name = element(item, nameTag, at).toByteArray();
    reference.created = element(item, dateTag, at).toUInt();
    reference.folder = element(item, folderTag, at).toByteArray();
    return reference;
}

ItemReference ItemReference::to(quint32 catalog, quint32 item)
{
    ItemReference reference;
    reference.uuid = dbGetCatalogUUID(catalog).toUtf8();
    reference.catName = written(dbGetCatalogString(catalog, CatalogString::Name).toUtf8());
    if (item != 0)
        reference.follow(ItemReader(catalog, item));
    return reference;
}

// Doesn't touch the UUID and the catalog's name, so the item must be from the same catalog.
void ItemReference::follow(const ItemReader &item)
{
    itemID = item.id();
    name = nameForReference(item);
    created = item.record().created;
    folder = folderForReference(item);
}

ItemReference ItemReference::asLost() const
{
    // ID 5 becomes 0x80000005, and doing it twice changes nothing.
    return {uuid, {}, itemID | lostItem, name, created, folder};
}

std::vector<quint32> findReferenced(
    const CatalogSnapshot &catalog, std::span<const ItemReference *const> references)
{
    return Search(catalog, references).run();
}
