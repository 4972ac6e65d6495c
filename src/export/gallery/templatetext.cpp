/*
 * Splits template texts at their tokens, fills in values, and finds the parts of an index page
 * that repeat for each item. IndexTemplate::of() looks for table cells or a marked region, and
 * take() cuts that part out and leaves a marker token in its place. The page and its parts become
 * separate TemplateText objects, so the repeated HTML can be supplied as the value of the marker.
 * Positions refer to the text before a cut, so a cut makes the positions behind it invalid.
 */
#include "export/gallery/templatetext.h"

#include "core/text/strings.h"

#include <QRegularExpression>

static constexpr auto anyCase = Qt::CaseInsensitive;
static const QString prefixes[] = {"(iView:", "(Tavrolind:"}; // the older prefix is looked up first

namespace {
// A half-open range: `end` is the position behind the last character. findMarker() returns -1 for
// both if it finds nothing.
struct Range {
    qsizetype begin = 0, end = 0;
};
}

// Attributes can contain scripts, too.
static bool isInScript(const QString &text, Range range)
{
    // Matches whole script elements, event attributes such as onclick="...", and attributes whose
    // quoted value starts with "javascript:". The dot in the lookahead stands for the opening
    // quote.
    static const QRegularExpression script("<script\\b.*?</script"
                                           "|\\s(?:on\\w+\\s*=\\s*|[\\w-]+\\s*=\\s*(?=.\\s*javascript:))"
                                           "(?:\"[^\"]*\"|'[^']*')",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    for (auto each = script.globalMatch(text); each.hasNext();) {
        const QRegularExpressionMatch match = each.next();
        if (match.capturedStart() < range.begin && range.end <= match.capturedEnd())
            return true;
    }
    return false;
}

// Escapes HTML for a JavaScript or JSON string. The value stays HTML, because scripts insert such strings
// into the page.
static QString inString(const QString &html)
{
    QString text;
    for (const QChar c : html) {
        if (c < ' ' || QStringView(u"\\&%$`").contains(c))
            text += QString("\\u%1").arg(c.unicode(), 4, 16, QChar('0'));
        else
            text += c;
    }
    return text;
}

// Text cut out of a page no longer shows the script around it, so `isWithinScript` passes that on
// and applies to all values in the text.
TemplateText::TemplateText(const QString &text, bool isWithinScript)
    : m_text(text)
{
    static const QRegularExpression token(
        "\\((iView|Tavrolind):([^)]*)\\)", QRegularExpression::CaseInsensitiveOption);
    for (auto each = token.globalMatch(text); each.hasNext();) {
        const QRegularExpressionMatch match = each.next();
        const bool isOlderForm = match.capturedView(1).compare(u"iView", anyCase) == 0;
        const Range range = {match.capturedStart(), match.capturedEnd()};
        const QString name = match.captured(2);
        // The two markers stand for finished HTML of many items, whose values were already escaped
        // when the parts were filled. The comparison respects case, which works because take()
        // writes exactly these names.
        const bool isValue = name != IndexTemplate::items && name != IndexTemplate::furtherItems;
        const bool isInString = isValue && (isWithinScript || isInScript(text, range));
        m_tokens.push_back({range.begin, range.end, name, isOlderForm, isInString});
    }
}

QString TemplateText::filled(const HtmlOf &htmlOf) const
{
    // Values are kept by token index because the calls and the output differ in order:
    // "(Tavrolind:A) (iView:B)" asks for B first, but the text still has A before B.
    std::vector<QString> html(m_tokens.size());
    for (const bool olderForm : {true, false}) {
        for (size_t i = 0; i < m_tokens.size(); ++i) {
            const Token &token = m_tokens[i];
            if (token.isOlderForm != olderForm)
                continue;
            html[i] = htmlOf(token.name);
            if (token.isInString)
                html[i] = inString(html[i]);
        }
    }
    QString text;
    qsizetype end = 0;
    for (size_t i = 0; i < m_tokens.size(); ++i) {
        text += QStringView(m_text).sliced(end, m_tokens[i].begin - end);
        text += html[i];
        end = m_tokens[i].end;
    }
    return text += QStringView(m_text).sliced(end);
}

int numberInToken(const QString &token)
{
    constexpr qint64 least = 0, most = 100'000;
    // Without a space, lastIndexOf() gives -1 and the whole token is read. "InThumbSize 180" gives
    // 180, a token without a number gives 0, and 250000 is limited to 100000.
    const auto number = leadingNumber(QStringView(token).sliced(token.lastIndexOf(' ') + 1));
    return int(qBound(least, number.value_or(0), most));
}

std::optional<int> numberInTemplate(const QString &text, const QString &token)
{
    for (const QString &prefix : prefixes) {
        const qsizetype begin = text.indexOf(prefix + token, 0, anyCase);
        const qsizetype end = begin < 0 ? -1 : text.indexOf(')', begin);
        // A blank before the parenthesis, as in "180 )", must be trimmed, or numberInToken() would
        // look behind that blank and return 0. If the parenthesis is missing, the next prefix is
        // tried.
        if (end > begin)
            return numberInToken(text.sliced(begin, end - begin).trimmed());
    }
    return {};
}

namespace {
struct Cells {
    Range range; // replaced by the rows of items
    std::vector<TemplateText> templates;
};

Range findMarker(const QString &page, const QString &name, qsizetype from = 0)
{
    for (const QString &prefix : prefixes) {
        const QString marker = prefix + name + ')';
        if (const qsizetype begin = page.indexOf(marker, from, anyCase); begin >= 0)
            return {begin, begin + marker.size()};
    }
    return {-1, -1};
}

qsizetype behindBlanks(const QString &page, qsizetype begin, int most)
{
    while (most-- > 0 && begin < page.size() && page[begin].isSpace())
        ++begin;
    return begin;
}

// Returns the cells that end before the range does, each with up to three blanks behind it, so
// that line breaks between cells survive. The search goes on behind each end tag.
std::vector<TemplateText> cellsIn(const QString &page, Range range)
{
    const QString start = "<td", end = "</td>";
    std::vector<TemplateText> cells;
    qsizetype begin = range.begin;
    while ((begin = page.indexOf(start, begin, anyCase)) >= 0) {
        const qsizetype tag = page.indexOf(end, begin, anyCase);
        if (tag < 0 || tag >= range.end)
            break;
        const qsizetype behind = behindBlanks(page, tag + end.size(), 3);
        cells.emplace_back(page.sliced(begin, behind - begin));
        begin = tag + end.size();
    }
    return cells;
}

// Finds the cells in the innermost nested table.
std::optional<Cells> htmlFindTableRowItems(const QString &page)
{
    Range content;
    qsizetype limit = page.size();
    for (qsizetype table = 0; (table = page.indexOf("<table", table, anyCase)) >= 0 && table < limit;) {
        const qsizetype begin = page.indexOf('>', table) + 1;
        const qsizetype end = limit > 0 ? page.lastIndexOf("</table>", limit - 1) : -1;
        if (begin == 0 || end < begin)
            break;
        // Each round narrows the content to the next table inside. In
        // "<table>A<table>B</table></table>" the first round ends at the last end tag, and the
        // second finds the one before it, which leaves "B".
        content = {behindBlanks(page, begin, 1), end};
        table = begin;
        limit = end;
    }
    Cells cells = {content, cellsIn(page, content)};
    return cells.templates.empty() ? std::nullopt : std::optional(std::move(cells));
}

std::optional<Cells> htmlFindRowItemsWithRowStart(const QString &page)
{
    const Range start = findMarker(page, "IndexRowStart"), end = findMarker(page, "IndexRowEnd");
    // This also covers a missing end marker, whose position is -1.
    if (start.begin < 0 || end.begin < start.end)
        return {};
    // The replaced range includes both markers, so they vanish from the page, while cells are
    // searched only between them.
    Cells cells = {{start.begin, end.end}, cellsIn(page, {start.end, end.begin})};
    return cells.templates.empty() ? std::nullopt : std::optional(std::move(cells));
}

// Finds the text between the next two markers. Returns nothing if they are missing.
std::optional<Range> htmlFindIndexItemRegion(const QString &page, qsizetype from = 0)
{
    const Range start = findMarker(page, "IndexStart", from);
    // A missing start is passed on as the end, so one test covers both markers.
    const Range end = start.begin < 0 ? start : findMarker(page, "IndexEnd", start.end);
    return end.begin < 0 ? std::nullopt : std::optional(Range{start.end, end.begin});
}

TemplateText take(QString &page, Range range, const char *mark)
{
    const QString text = page.sliced(range.begin, range.end - range.begin);
    // This must come before the replacement, because isInScript() needs the page around the range.
    const TemplateText taken(text, isInScript(page, range));
    page.replace(range.begin, text.size(), prefixes[1] + mark + ')');
    return taken;
}
}

std::optional<IndexTemplate> IndexTemplate::of(QString page)
{
    IndexTemplate index;
    std::optional<Cells> cells = page.contains(":IndexRowStart)", anyCase)
        ? htmlFindRowItemsWithRowStart(page)
        : htmlFindTableRowItems(page);
    if (cells) {
        // The cells are already split, so the returned text isn't needed; the call only puts the
        // marker into the page.
        take(page, cells->range, items);
        index.cells = std::move(cells->templates);
    } else if (const auto region = htmlFindIndexItemRegion(page)) {
        // Take the later region first, so that the position of the earlier one stays valid.
        if (const auto further = htmlFindIndexItemRegion(page, region->end + 1))
            index.furtherList = take(page, *further, furtherItems);
        index.list = take(page, *region, items);
    } else {
        return {};
    }
    // The page is split only now, so that the markers from take() are among its tokens.
    index.page = page;
    return index;
}
