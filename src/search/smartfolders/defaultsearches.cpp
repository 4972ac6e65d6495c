/*
 * Builds the searches for the first smart folders, each as a pair of a name and a finished query.
 * Three small helpers do the work: `kind` and `number` each make one row, and `search` puts rows
 * into a query prepared for all sources.
 */
#include "search/smartfolders/defaultsearches.h"

#include "core/preferences/coreprefs.h"
#include "search/smartfolders/smartfolders.texts.h"

std::vector<std::pair<QString, findQueryRecord>> defaultSearches()
{
    constexpr qint64 tenMinutes = 10 * 60;
    // Goes into the row as a plain number, 1,000,000,000 or 1,073,741,824, so changing the
    // preference later doesn't alter a query made before.
    const qint64 gigabyte = Prefs::kiloIs1000.get() ? 1'000'000'000 : 1 << 30; // the find editor's GB
    // With `isAND`, a file must meet all rows. The archives and disk images pass false, because
    // either kind is enough there.
    const auto search = [](bool isAND, std::initializer_list<findQueryRow> rows) {
        findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, isAND);
        query.rows = rows;
        return query;
    };
    const auto kind = [](qint16 fileKind) {
        return findQueryRow{FindKind::Kind, FindChoice::Is, FindValue::KindList, {}, {}, fileKind};
    };
    const auto number = [](quint16 kind, quint16 comparison, qint64 value) {
        return findQueryRow{kind, comparison, FindValue::Number, {}, {}, value};
    };
    return {
        {Text::RecentPhotos(),
            search(true,
                {kind(FindFileKind::Photo), number(FindKind::Exif, FindExif::CreatedInRecentDays, 30)})},
        {Text::FiveStars(), search(true, {number(FindKind::Rating, FindRating::Is, 5)})},
        {Text::LargeFiles(),
            search(true, {kind(FindFileKind::Media), number(FindKind::Size, FindAmount::More, gigabyte)})},
        {Text::RecentlyChanged(),
            search(true, {number(FindKind::ModificationDate, FindDate::InRecentDays, 7)})},
        {Text::LongVideos(),
            search(
                true, {kind(FindFileKind::Movie), number(FindKind::Duration, FindAmount::More, tenMinutes)})},
        {Text::ArchivesAndImages(),
            search(false, {kind(FindFileKind::Archive), kind(FindFileKind::DiskImage)})},
    };
}
