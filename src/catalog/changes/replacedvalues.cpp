/*
 * Keeps the values that an edit of items replaces, so that Undo can write them back.
 * valuesToReplace() reads them before the change, and add() stores them at the same index in
 * m_replaced as the item in m_items. offerToTakeBack() then moves the whole object into an Undo
 * step. When that runs, takeBack() finds the items, and reversed() turns the stored values into a
 * change, but only where isStillThere() still sees the edit. Items that weren't reached or have
 * failed for now go into another step.
 */
#include "catalog/changes/replacedvalues.h"

#include "catalog/changes/changesteps.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/fields.texts.h"
#include "catalog/records/metadatafields.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "core/feedback/leftalone.h"
#include "core/text/common.texts.h"

#include <QCoreApplication>

namespace {
// Undo is a menu command, so its title uses title case.
QString asCommand(const QString &title)
{
    static const QStringList smallWords = {"or", "of", "and"};
    QStringList words = title.split(' ');
    for (QString &word : words) {
        if (!smallWords.contains(word))
            word.replace(0, 1, word.first(1).toUpper());
    }
    return words.join(' ');
}

Turn opposite(Turn turn)
{
    return turn == Turn::Left ? Turn::Right : turn == Turn::Right ? Turn::Left : turn;
}

QString textOf(const VextalItem &item, int code)
{
    const MetadataField *field = metadataField(code);
    return field && field->detail ? item.detailString(*field->detail)
                                  : item.iptcStringForType(IptcText::Code(code));
}

// Doesn't compare lists and positions, because if somebody adds a word, the other entries are still there.
bool isStillThere(const VextalItem &item, const ItemChange &change, ChangeWhere where)
{
    // Reading with the same `change` gives just the fields that it sets, so the others are empty
    // on both sides and equal. If the edit set a rating of 4 and it's 5 now, an Undo in the
    // catalog only leaves the item alone. For files, ratings aren't compared here; reversed()
    // passes on what was done instead.
    const ItemChange now = valuesToReplace(item, change).former;
    if (now.comment != change.comment || now.labelIndex != change.labelIndex)
        return false;
    return where != ChangeWhere::CatalogOnly
        || (now.texts == change.texts && now.rating == change.rating && now.lens == change.lens
            && now.exifTexts == change.exifTexts && now.annotations == change.annotations);
}
}

QString nameOfStep(const ItemChange &change)
{
    QStringList names;
    const std::pair<bool, TextID> parts[] = {
        {change.rating.has_value(), Text::Rating},
        {change.labelIndex || change.label, Text::Label},
        {change.comment.has_value(), Text::Comment},
        {change.changesKeywords(), Text::Keywords},
        {!change.people.isEmpty(), Text::People},
        {!change.tags.isEmpty(), Text::Tags},
        {!change.annotations.isEmpty(), Text::Annotations},
        {change.dateCreated.has_value(), Text::DateCreated},
        {change.captureDate.has_value(), Text::CaptureDate},
        {change.position || change.removesPosition, Text::EditOfPosition},
        {change.turn != Turn::None, Text::Rotation},
        // Together with other texts, EXIF texts are only their copies.
        {(!change.exifTexts.isEmpty() && change.texts.isEmpty()) || change.lens || !change.albums.isEmpty(),
            Text::EditOfMetadata},
    };
    for (const auto &[isChanged, title] : parts) {
        if (isChanged)
            names << title();
    }
    for (const int code : change.texts.keys()) {
        if (const MetadataField *field = metadataField(code))
            names << field->title();
    }
    // The title names a part only if it's the only one: a new rating gives "Rating", but a rating
    // together with a comment gives the general title.
    return names.size() == 1 ? asCommand(names.first()) : Text::EditOfMetadata();
}

// Call this before the edit. It reads single values into `former`; keywords, people and tags need
// reverseLists() as well. isStillThere() also uses this to read the present values.
ReplacedValues::Values valuesToReplace(const VextalItem &item, const ItemChange &change)
{
    ItemChange former;
    FormerLists lists = listsToChange(item.getXMPDataPtr(), change);
    lists.hadExif = item.hasEXIF();
    for (const int code : change.texts.keys())
        former.texts.insert(code, textOf(item, code));
    for (const ExifText::Code slot : change.exifTexts.keys())
        former.exifTexts.insert(slot, item.exifTag(slot));
    for (const QString &name : change.annotations.keys())
        former.annotations.insert(name, item.customFieldValue(name));
    if (change.rating)
        former.rating = item.rating();
    if (change.dateCreated)
        former.dateCreated = item.iptcDate();
    if (change.captureDate) {
        former.captureDate = item.EXIFCrDate();
        lists.dateCreated = item.iptcDate();
        lists.hadSeconds = item.details().number(ItemDetail::CaptureDate) != 0;
    }
    if (change.lens)
        former.lens = item.detailString(ItemDetail::LensName);
    if (change.position || change.removesPosition) {
        former.position = item.geotag();
        former.removesPosition = true; // also removes an altitude that was added
    }
    former.turn = opposite(change.turn);
    if (change.comment)
        former.comment = item.comment();
    if (change.labelIndex)
        former.labelIndex = item.currentLabelIndex();
    return {change, former, lists};
}

void ReplacedValues::Values::reverseLists(const QStringList &formerTags)
{
    // The change can't simply be turned around: a word that it adds may have been there before,
    // and then Undo must not remove it. So this applies it to the former lists and compares the
    // results. With A and B before, and a change that adds B and C, taking it back removes only C.
    const KeywordsAndPaths words = {
        lists.keywords.value_or(QStringList()), lists.hierarchicalKeywords.value_or(QStringList())};
    KeywordsAndPaths wordsNow = words;
    wordsNow.change(change);
    former.plainKeywords = changeBack(wordsNow.plain, words.plain);
    former.keywordPaths = changeBack(wordsNow.paths, words.paths);
    // Another program may add hierarchical keywords later and then ignore the plain ones.
    if (words.paths.isEmpty() && wordsNow.paths.isEmpty()) {
        former.keywordPaths = former.plainKeywords;
        former.keywordPaths.former = {};
    }
    // If Ann is renamed to Anna in a photo that has both, taking it back adds one name and removes
    // none. The numbers differ, so it isn't treated as a rename below.
    const QStringList people = lists.people.value_or(QStringList());
    former.people = changeBack(
        changedList(people, change.people.forList(people, Qt::CaseInsensitive), Qt::CaseInsensitive), people);
    // If two people became one, nobody knows any more whose face was whose.
    former.people.renames &= change.people.renames && former.people.add.size() == former.people.remove.size();
    if (!change.tags.isEmpty())
        former.tags = changeBack(
            changedList(formerTags, change.tags.forList(formerTags, Qt::CaseSensitive)), formerTags);
}

ReplacedValues::ReplacedValues(ChangeWhere where)
    : m_where(where)
{
}

void ReplacedValues::add(VextalItem &item, const ChangeSteps &steps)
{
    if (!steps.replaced())
        return;
    if (m_name.isNull())
        m_name = nameOfStep(steps.replaced()->change);
    m_needsFiles |= steps.needsFile() || steps.written().wroteFile;
    // m_items and m_replaced must grow together, because takeBack() uses an item's index in one
    // for the other.
    m_items.add(item.shared_from_this());
    m_replaced << OfItem{shared(*steps.replaced()), steps.written().formerFiles};
    m_unseenTexts << steps.unseenTexts();
}

std::shared_ptr<const ReplacedValues::Values> ReplacedValues::shared(Values values)
{
    // If 1000 photos that are otherwise alike get the same rating, they share one object.
    // Comparing only the last 8 different ones keeps this fast when each photo has other values.
    // An object that is dropped from m_recent lives on in the items that use it.
    constexpr qsizetype mostCompared = 8;
    const auto known = std::ranges::find_if(m_recent, [&](const auto &recent) { return *recent == values; });
    if (known != m_recent.end())
        return *known;
    if (m_recent.size() == mostCompared)
        m_recent.removeFirst();
    return m_recent.emplaceBack(std::make_shared<const Values>(std::move(values)));
}

// A photo from digiKam has its keywords in up to ten lists.
static qint64 memoryOf(const QMap<QString, ListChange> &lists)
{
    qint64 memory = 0;
    for (const ListChange &list : lists) {
        for (const QString &word : list.former)
            memory += qint64(sizeof(QString)) + word.size() * qint64(sizeof(QChar));
    }
    return memory;
}

qint64 ReplacedValues::memory() const
{
    qint64 memory = m_items.memory() + m_replaced.size() * qint64(sizeof(OfItem));
    const Values *last = nullptr;
    for (const OfItem &replaced : m_replaced) {
        // Counts shared values once for each run of neighbors: A, A, B, A counts as three. The
        // estimate may be too high, but it needs no set of known pointers.
        if (const Values *values = replaced.values.get(); std::exchange(last, values) != values)
            memory += qint64(sizeof(Values)) + memoryOf(values->former.listsInFile);
        for (const FormerFile &file : replaced.files)
            memory += qint64(sizeof(FormerFile)) + file.difference.size();
    }
    return memory;
}

void ReplacedValues::offerToTakeBack() &&
{
    if (!m_unseenTexts.isEmpty())
        Notifications::center().post(Notify::UnseenTextsReplaced, m_unseenTexts.join('\n'));
    std::move(*this).offer(&UndoManager::registerUndo);
}

void ReplacedValues::offer(Register how) &&
{
    if (m_replaced.isEmpty())
        return;
    // m_recent only serves add(). The name and the size must be computed before the move, which
    // takes away the members they come from.
    m_recent.clear();
    const QString name = m_items.nameOfStep(m_name);
    const qint64 size = memory();
    const auto step = std::make_shared<const ReplacedValues>(std::move(*this));
    (UndoManager::singleton().*how)(
        qApp, name, [step] { step->takeBack(); }, size);
}

// Offers Undo again for items that weren't restored, for instance because people pressed Stop, the medium was
// missing or the disk was full.
void ReplacedValues::keepRest(QList<qsizetype> places) const
{
    // The places come from a set, in no order. Sorting them restores the order of the edit, which
    // the backward walk in takeBack() needs. If there are none, offer() registers nothing.
    std::ranges::sort(places);
    ReplacedValues rest(m_where);
    rest.m_name = m_name;
    rest.m_needsFiles = m_needsFiles;
    rest.m_items = m_items.only(places);
    for (const qsizetype place : places)
        rest.m_replaced << m_replaced[place];
    std::move(rest).offer(&UndoManager::registerRest);
}

ItemChange ReplacedValues::reversed(const OfItem &replaced)
{
    const auto &[change, former, lists] = *replaced.values;
    ItemChange reversed = former;
    if (!change.MetadataChange::isEmpty()) {
        MetadataChange done = change; // a rotation or a shift can't be found in the file, only its result
        done.turn = Turn::None;
        done.captureDateShift = 0;
        // Other programs may have added words to the lists or sorted them.
        done.keywords.replaces = done.people.replaces = false;
        done.keywords.renames = done.people.renames = false; // the new names must still be there
        done.renamesTexts = false;
        // These lists show the state before the edit, so they are no sign of whether it's still
        // there.
        done.plainKeywords.former = done.keywordPaths.former = {};
        reversed.takesBack =
            std::make_shared<TakenBack>(std::make_shared<MetadataChange>(done), replaced.files, lists);
    }
    return reversed;
}

void ReplacedValues::takeBack() const
{
    const ItemList items = m_items.find();
    ItemList there;
    QHash<const VextalItem *, qsizetype> places;
    QSet<qsizetype> rest; // the places of items that weren't reached or that have failed for now
    // If A and B share a sidecar and A was edited first, the former values of B already include
    // the edit of A. So B has to go back first.
    for (qsizetype i = items.size(); i-- > 0;) { // backward, because files may share a sidecar
        if (!items[i])
            continue;
        there << items[i];
        places.insert(items[i].get(), i);
        rest << i;
    }
    // Items that are gone count as left alone. With 10 items of which 1 is gone, this starts at 1
    // and `rest` at 9. If people press Stop after 6 items and 1 of those has failed for now, 3 + 1
    // remain in `rest` for the next step.
    qsizetype left = items.size() - there.size();
    // If the edit involved no files, Undo doesn't need them either, and isStillThere() then
    // compares more values.
    const ChangeWhere where = m_needsFiles ? m_where : ChangeWhere::CatalogOnly;
    const ItemChangeJob job = {.title = Text::RestoringValues,
        .operation = Text::ToRestoreValues,
        .where = where,
        .changedSince = &left,
        .failedForNow = [&](const VextalItem &item) { rest << places.value(&item); }};
    changeItems(there, job, [&](const VextalItem &item) {
        const qsizetype place = places.value(&item);
        const OfItem &before = m_replaced[place];
        // This also applies to an item that was changed since: it counts as left alone and isn't
        // offered again. The empty change returned for it replaces nothing.
        rest.remove(place);
        if (isStillThere(item, before.values->change, where))
            return reversed(before);
        ++left;
        return ItemChange();
    });
    keepRest(rest.values());
    tellLeftAlone(left);
}
