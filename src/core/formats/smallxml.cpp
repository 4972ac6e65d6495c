// Reads and writes values in small XML texts without a parser.
#include "core/formats/xmlscanning.h"

// The position of an element and of its content after the opening tag.
struct OpeningTag {
    qsizetype start = -1;
    qsizetype content = -1;
};

// A tag without attributes has precedence: one with attributes is looked for only if no plain one
// follows `from`. The space after the name keeps `<ab ` from matching the tag `a`.
static OpeningTag findOpeningTag(
    const QString &text, const QString &tag, qsizetype from, Qt::CaseSensitivity letters)
{
    const QString plain = '<' + tag + '>';
    const qsizetype start = text.indexOf(plain, from, letters);
    if (start >= 0)
        return {start, start + plain.size()};
    const QString withAttributes = '<' + tag + ' ';
    const qsizetype other = text.indexOf(withAttributes, from, letters);
    if (other < 0)
        return {};
    const qsizetype nameEnd = other + withAttributes.size();
    const qsizetype bracket = text.indexOf('>', nameEnd);
    // If the opening tag has no closing bracket, everything after its name and the space counts as
    // content.
    return {other, bracket < 0 ? nameEnd : bracket + 1};
}

static QString contentOf(
    const QString &text, const QString &tag, const OpeningTag &opening, Qt::CaseSensitivity letters)
{
    const qsizetype end = text.indexOf("</" + tag + '>', opening.start, letters);
    // The first closing tag ends the content, even if an element of the same name is nested
    // inside. `end` is -1 without a closing tag, so this comparison covers that case too. In
    // `<a>12</a>` the content starts at 3 and ends at 5, which gives 12.
    return end < opening.content ? QString() : text.sliced(opening.content, end - opening.content);
}

QString PMRStringSimpleXMLParserFindTag(const QString &text, const QString &prefix)
{
    const qsizetype at = prefix.isEmpty() ? -1 : text.indexOf(prefix);
    if (at < 0)
        return {};
    // `prefix` must end before the quote. For `x="7"` and the prefix `x=`, the value starts at 0 +
    // 2 + 1 = 3.
    const qsizetype value = at + prefix.size() + 1; // after the opening quote
    const qsizetype end = text.indexOf('"', value);
    return end < 0 ? QString() : text.sliced(value, end - value);
}

QString PMRStringSimpleXMLParserFindData(const QString &text, const QString &tag)
{
    const OpeningTag opening = findOpeningTag(text, tag, 0, Qt::CaseSensitive);
    if (opening.start < 0)
        return {};
    const QString content = contentOf(text, tag, opening, Qt::CaseSensitive);
    // exiftool writes this instead of data that isn't text.
    const bool isPlaceholder = content.contains("Binary data ", Qt::CaseInsensitive)
        && content.contains(" bytes", Qt::CaseInsensitive);
    return isPlaceholder ? QString() : content;
}

// `n` counts from 1, and 0 gives an empty result. The case of letters doesn't matter here, unlike
// in PMRStringSimpleXMLParserFindData.
QString PMRStringSimpleXMLParserFindNthData(const QString &text, const QString &tag, int n)
{
    OpeningTag opening;
    for (int i = 0; i < n; ++i) {
        // Continues right after the last opening tag, not after its element, so nested elements of
        // the same name are counted as well.
        opening = findOpeningTag(text, tag, qMax<qsizetype>(0, opening.content), Qt::CaseInsensitive);
        if (opening.start < 0)
            return {};
    }
    return opening.start < 0 ? QString() : contentOf(text, tag, opening, Qt::CaseInsensitive);
}

// Passes on the content without its tags. Finds only tags without attributes, and stops at the
// first one that isn't closed.
void PMRStringSimpleXMLParserForEachItem(
    const QString &text, const QString &tag, const std::function<void(const QString &content)> &handler)
{
    const QString opening = '<' + tag + '>', closing = "</" + tag + '>';
    qsizetype at = 0;
    while ((at = text.indexOf(opening, at, Qt::CaseInsensitive)) >= 0) {
        at += opening.size();
        const qsizetype end = text.indexOf(closing, at, Qt::CaseInsensitive);
        if (end < 0)
            return;
        handler(text.sliced(at, end - at));
        // Continues after the closing tag, so the handler doesn't get nested items separately.
        at = end + closing.size();
    }
}

// The handler gets the element including its tags, and must return true for its changes to be
// kept.
void PMRStringSimpleXMLParserForEachItemCanModify(
    QString &text, const QString &tag, const std::function<bool(QString &element)> &handler)
{
    const QString opening = '<' + tag + '>', closing = "</" + tag + '>';
    qsizetype at = 0;
    while ((at = text.indexOf(opening, at, Qt::CaseInsensitive)) >= 0) {
        const qsizetype closingStart = text.indexOf(closing, at, Qt::CaseInsensitive);
        if (closingStart < 0)
            return;
        const qsizetype end = closingStart + closing.size();
        const QString former = text.sliced(at, end - at);
        QString element = former;
        if (!handler(element)) {
            at = end;
            continue;
        }
        // Also changes other elements that are exactly the same.
        const QString before = text.first(at).replace(former, element) + element;
        // Later twins are already changed when the loop reaches them, so the handler gets them in
        // their new form.
        text = before + text.sliced(end).replace(former, element);
        // The text before may have changed its length, so the position is taken from the new text.
        // It lies behind the new element, which therefore isn't handled again.
        at = before.size();
    }
}

// Writes the value as it is, so characters such as & and < must already be escaped.
void PMRStringAppendXMLTag(QString &m, const QString &value, const QString &tag)
{
    m += '<' + tag + '>' + value + "</" + tag + ">\n";
}

void PMRStringAppendXMLTagUInt64(QString &m, quint64 n, const QString &tag)
{
    PMRStringAppendXMLTag(m, QString::number(n), tag);
}

// The tag comes before the value here, but after it in PMRStringAppendXMLTag. Both are strings, so
// the compiler won't notice if they are swapped.
void appendXMLTag(QString &s, const QString &tag, const QString &value)
{
    PMRStringAppendXMLTag(s += '\t', value, tag);
}

void appendXMLTagWithBOOL(QString &s, const QString &tag, bool value)
{
    appendXMLTag(s, tag, value ? "YES" : "NO");
}
