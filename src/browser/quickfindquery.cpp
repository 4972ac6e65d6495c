/*
 * Builds the query for the search field from its text and the chosen kind. termsOf() splits the
 * text into terms, each of which becomes a condition, and a condition for the kind of file follows
 * if needed.
 */
#include "browser/quickfindquery.h"

#include "browser/browser.texts.h"
#include "controls/displays/displays.texts.h"

#include <algorithm>

const std::vector<QuickFindKindInfo> &quickFindKinds()
{
    // Everything must stay first, because quickFindKindInfo() falls back to the first entry.
    static const std::vector<QuickFindKindInfo> kinds = {
        {QuickFindKind::Everything, 0, Text::Everything, "magnifying-glass"},
        {QuickFindKind::Photos, FindFileKind::Photo, Text::Photos, "MediaIconPhotos"},
        {QuickFindKind::Movies, FindFileKind::Movie, Text::Videos, "MediaIconVideos"},
        {QuickFindKind::Songs, FindFileKind::Song, Text::Songs, "MediaIconSongs"},
        {QuickFindKind::AllMedia, FindFileKind::Media, Text::AllMedia, "MediaIconAllMedia"},
    };
    return kinds;
}

const QuickFindKindInfo &quickFindKindInfo(QuickFindKind kind)
{
    const auto info = std::ranges::find(quickFindKinds(), kind, &QuickFindKindInfo::kind);
    return info != quickFindKinds().end() ? *info : quickFindKinds().front();
}

static QStringList termsOf(const QString &text, bool canParse)
{
    if (text.trimmed().isEmpty())
        return {};
    // A single character is taken literally, even if it is a double quote.
    if (!canParse || text.size() == 1)
        return {text};
    // Quotes count only around the whole text: "red car" in quotes gives the one term red car, and
    // a pair of quotes with nothing between them gives no term.
    if (text.startsWith('"') && text.endsWith('"'))
        return text.size() > 2 ? QStringList(text.mid(1, text.size() - 2)) : QStringList();
    // Long words come first, because they exclude the most, and a query drops conditions that it has no room
    // for.
    QStringList words = text.simplified().split(' '); // also at the wide space of a Japanese keyboard
    // Words of equal length keep their order: old red bicycle becomes bicycle, old, red.
    std::ranges::stable_sort(words, std::greater(), &QString::size);
    return words;
}

findQueryRecord quickFindQuery(const QString &text, bool canParse, QuickFindKind kind)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    for (const QString &term : termsOf(text, canParse))
        findAddStringParamToQuery(query, FindKind::AnyText, FindText::Contains, term);
    const QuickFindKindInfo &info = quickFindKindInfo(kind);
    // Without this check, an empty text with the kind Photos would search for all photos.
    if (!query.rows.empty() && info.kind != QuickFindKind::Everything)
        findAddKindParamToQuery(query, FindKind::Kind, FindChoice::Is, info.fileKind);
    return query;
}
