#include "catalog/versions/comparedversion.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/records/foldernumber.h"
#include "core/base/ascii.h"
#include "core/text/strings.h"

#include <algorithm>

ComparedItem ComparedItem::folder() const
{
    return version->item(record->parent);
}

// An image sequence has the numbers of its frames in its name, such as "a[01...24 (24)].tif.sequence". Only
// the first one counts here, so that people can add frames.
static QByteArray withoutLastFrame(QByteArray name)
{
    const qsizetype last = name.lastIndexOf("...");
    return last < 0 ? name : name.remove(last, name.indexOf(']', last) - last);
}

// An update converts the MacRoman texts of old catalogs to UTF-8. Some disks change how accents are stored.
static QByteArray inOneSpelling(const QByteArray &stored)
{
    if (isAscii(stored))
        return stored;
    const QString text = isValidUtf8(stored) ? QString::fromUtf8(stored) : PMRStringFromMacRoman(stored);
    return text.normalized(QString::NormalizationForm_C).toUtf8();
}

QByteArray ComparedItem::name() const
{
    const QByteArray name = itemNameOnDisk(version->m_data, record->id);
    return inOneSpelling(record->type == fileCode("META") ? withoutLastFrame(name) : name);
}

QByteArray ComparedItem::comment() const
{
    return record->flags & ItemFlag::HasComment
        ? inOneSpelling(fieldOfItem(version->m_data, record->id, ItemField::Comment).toByteArray())
        : QByteArray();
}

quint64 ComparedItem::thumbnail() const
{
    return version->m_thumbnails.size(record->id);
}

Shot ComparedItem::shot() const
{
    QHash<quint32, Shot> &shots = version->m_shots;
    const auto known = shots.constFind(record->id);
    return known != shots.constEnd()
        ? *known
        : *shots.insert(record->id, Shot::of(version->m_data, record->id, thumbnail()));
}

QByteArray ComparedItem::picture() const
{
    const Thumbnails &thumbnails = version->m_thumbnails;
    return thumbnails.picture ? thumbnails.picture(record->id) : QByteArray();
}

bool hasSameContent(const ComparedItem &a, const ComparedItem &b)
{
    return a->size() == b->size() && a->modified == b->modified && a.shot().hasContentOf(b.shot());
}

bool hasSameFacts(const ComparedItem &a, const ComparedItem &b)
{
    return Identity::of(*a.record).isUnchanged(Identity::of(*b.record)) && a.shot().hasContentOf(b.shot());
}

bool showTheSame(const ComparedItem &a, const ComparedItem &b)
{
    return showTheSame(a.shot(), b.shot()) && hasSameThumbnail(a, b);
}

bool hasSameThumbnail(const ComparedItem &a, const ComparedItem &b)
{
    if (!a.thumbnail() || a.thumbnail() != b.thumbnail())
        return false;
    for (const ComparedItem &item : {a, b}) {
        if (!item.shot().thumbnailChecksum)
            item.version->m_shots[item.id()].thumbnailChecksum =
                item.version->m_thumbnails.checksum(item.id());
    }
    return a.shot().hasThumbnailOf(b.shot());
}

ComparedVersion::Facts ComparedVersion::Facts::of(const ItemRecord &item)
{
    return item.isOneFile() ? Facts{item.sizeLow, item.modified} : Facts{~0U, item.created};
}

ComparedVersion::ComparedVersion(const ItemData &data, Thumbnails thumbnails)
    : m_data(data)
    , m_children(data.items)
    , m_thumbnails(std::move(thumbnails))
{
}

ComparedItem ComparedVersion::item(quint32 id)
{
    const ItemRecord *record = m_data.record(id);
    return record ? ComparedItem{this, record} : ComparedItem();
}

const ComparedVersion::Names &ComparedVersion::namesIn(quint32 folder)
{
    auto names = m_names.find(folder);
    if (names == m_names.end()) {
        names = m_names.insert(folder, {});
        for (const quint32 child : contents(folder))
            names->insert(item(child).name(), child);
    }
    return *names;
}

ComparedItem ComparedVersion::childNamed(quint32 folder, const QByteArray &name, bool isOneFile)
{
    const ComparedItem found = item(namesIn(folder).value(name));
    return found && found->isOneFile() == isOneFile ? found : ComparedItem();
}

std::vector<ComparedItem> ComparedVersion::filesCalled(quint32 folder, const QByteArray &name)
{
    std::vector<ComparedItem> found;
    if (const ComparedItem file = childNamed(folder, name, true))
        found.push_back(file);
    const QByteArray start = name + '.';
    const Names &names = namesIn(folder);
    for (auto at = names.lowerBound(start); at != names.end() && at.key().startsWith(start); ++at) {
        const ComparedItem file = item(*at);
        if (file->isOneFile() && at.key().lastIndexOf('.') == name.size())
            found.push_back(file);
    }
    return found;
}

const std::vector<ComparedVersion::Entry> &ComparedVersion::byFacts()
{
    if (m_byFacts.empty()) {
        m_byFacts.reserve(m_data.count());
        memWalkDynArray(m_data.items, [&](quint64, const void *entry) {
            const auto &item = *static_cast<const ItemRecord *>(entry);
            m_byFacts.push_back({Facts::of(item), item.id});
            return true;
        });
        std::ranges::sort(m_byFacts);
    }
    return m_byFacts;
}

QList<quint32> ComparedVersion::withComment(const QByteArray &comment)
{
    if (!m_byComment) {
        m_byComment.emplace();
        memWalkDynArray(m_data.items, [this](quint64, const void *entry) {
            const ComparedItem item{this, static_cast<const ItemRecord *>(entry)};
            if (item->flags & ItemFlag::HasComment)
                (*m_byComment)[item.comment()].append(item.id());
            return true;
        });
    }
    return m_byComment->value(comment);
}

std::vector<ComparedItem> ComparedVersion::withFactsOf(const ComparedItem &item)
{
    constexpr size_t most = 1000; // limits the time for thousands of files that look the same
    std::vector<ComparedItem> found;
    const auto alike = std::ranges::equal_range(byFacts(), Facts::of(*item.record), {}, &Entry::facts);
    for (auto at = alike.begin(); at != alike.end() && found.size() < most; ++at) {
        if (const ComparedItem one = this->item(at->item); hasSameFacts(item, one))
            found.push_back(one);
    }
    return found;
}

quint32 ComparedVersion::onlyItem(quint32 number)
{
    if (!m_byNumber) {
        m_byNumber.emplace();
        const auto add = [this](quint32 item) {
            const quint32 own = Identity::of(m_data, item).number;
            if (own)
                m_byNumber->insert(own, m_byNumber->contains(own) ? 0 : item);
        };
        memWalkDynArray(m_data.items, [&](quint64, const void *entry) {
            const auto *item = static_cast<const ItemRecord *>(entry);
            if (folderNumber(*item))
                add(item->id);
            return true;
        });
        for (const flexRecord &field : m_data.fields) {
            if (numberIn(field))
                add(field.id);
        }
    }
    return m_byNumber->value(number);
}

ComparedItem ComparedVersion::withNumberOf(const ComparedItem &item)
{
    const quint32 number = item.identity().number;
    const ComparedItem found =
        number && item.version->onlyItem(number) ? this->item(onlyItem(number)) : ComparedItem();
    return found && item.hasNumberOf(found) ? found : ComparedItem();
}

std::span<const ComparedVersion::Entry> ComparedVersion::ofSize(quint64 size)
{
    return std::ranges::equal_range(
        byFacts(), quint32(size), {}, [](const Entry &entry) { return entry.facts.size; });
}
