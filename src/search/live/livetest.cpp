#include "search/live/livetest.h"

#include "cataloging/request/databasesettings.h"
#include "metadata/client/archiveprotocol.h"
#include "metadata/readers/readertable.h"

#include <algorithm>

namespace {
bool isKindRow(const findQueryRow &row, qint16 fileKind)
{
    return row.kind == FindKind::Kind && row.number == fileKind;
}

// A catalogue knows an archive by having opened it; on the disk its name must do.
quint32 flagsOfOpenedArchive(QByteArrayView name)
{
    constexpr std::pair<QByteArrayView, ArchiveKind> containerKinds[] = {
        {".sit", ArchiveKind::StuffIt}, {".sitx", ArchiveKind::StuffItX}, {".zip", ArchiveKind::Zip}};
    for (const auto &[suffix, kind] : containerKinds) {
        if (name.size() > suffix.size() && findAscii(name.last(suffix.size()), suffix) == 0)
            return ItemFlag::Folder | ItemFlag::Archive | ItemFlag::ArchiveFile | quint32(kind);
    }
    return 0;
}

bool hasReaderAmong(const FindItem &item, const std::vector<ReaderStep> &steps, const ReaderSettings &chosen)
{
    if (item.record().flags & ItemFlag::Alias)
        return false;
    return std::ranges::any_of(
        readersOfFile(QString::fromUtf8(item.field(ItemField::Name)), item.record(), chosen),
        [&](const MediaReader *reader) { return std::ranges::count(steps, reader->step) > 0; });
}
}

LiveTest::LiveTest(const findQueryRecord &query, const FindSettings &settings)
    : m_isAND(query.isAND)
    , m_chosen{.textFileSuffixes = databaseSettings().textFileSuffixes}
{
    for (const findQueryRow &row : query.rows) {
        if (row.kind == FindKind::Path && row.comparison <= FindPath::DoesntContain) {
            const bool isWanted = row.comparison == FindPath::Contains;
            m_paths.emplace_back(
                row.value, isWanted ? FindText::Contains : FindText::DoesntContain, settings.letters());
        }
        const std::optional<LiveRow> live = liveRowFor(row);
        if (!live)
            continue;
        if (RowMatcherRef matcher = makeRowMatcher(row, settings)) {
            m_rows.push_back({*live, std::move(matcher),
                isKindRow(row, FindFileKind::Archive) || isKindRow(row, FindFileKind::Zip)});
        } else if (m_isAND) { // nothing fulfils all conditions
            m_rows.clear();
            return;
        }
        m_asksForHidden |= isKindRow(row, FindFileKind::Invisible) && row.comparison == FindChoice::Is;
    }
    std::ranges::stable_sort(m_rows, {}, &Row::stage);
}

bool LiveTest::allowsPath(QByteArrayView path) const
{
    return std::ranges::all_of(m_paths, [=](const TextPattern &pattern) { return pattern.matches(path); });
}

bool LiveTest::Row::matches(FindItem &item) const
{
    if (!isOnArchives || item.record().isFolder())
        return matcher->matches(item);
    const ItemRecord &own = item.record();
    ItemRecord opened = own;
    opened.flags |= flagsOfOpenedArchive(item.field(ItemField::Name));
    item.moveTo(opened);
    const bool result = matcher->matches(item);
    item.moveTo(own);
    return result;
}

std::optional<bool> LiveTest::Row::answer(FindItem &item, LiveStage known, const ReaderSettings &chosen) const
{
    if (known >= stage || (known == LiveStage::Facts && !hasReaderAmong(item, readers, chosen)))
        return matches(item);
    return finalAnswer && matches(item) == *finalAnswer ? finalAnswer : std::nullopt;
}

LiveTest::Verdict LiveTest::judge(FindItem &item, LiveStage known) const
{
    Verdict verdict{m_isAND};
    for (const Row &row : m_rows) {
        const std::optional<bool> answer = row.answer(item, known, m_chosen);
        if (answer && *answer != m_isAND)
            return {answer};
        if (answer)
            continue;
        verdict.isHit.reset();
        if (known == LiveStage::Facts)
            verdict.readers.insert(verdict.readers.end(), row.readers.begin(), row.readers.end());
    }
    return verdict;
}
