// Finds elements in texts that look like XML. Ignores upper and lower case.
#include "core/formats/xmlscanning.h"
#include "core/text/strings.h"
#include "core/text/stringutils.h"

#include <limits>

// The searches for tags and attributes below all go through here, so they treat case alike. They
// rely on a negative result for a pattern that isn't found.
static qsizetype find(const QString &s, const QString &pattern, qsizetype from)
{
    return PMRStringPosition(s, pattern, from, false);
}

static QString closingTag(const QString &tag)
{
    return "</" + tag + '>';
}

static QString emptyElement(const QString &tag)
{
    return '<' + tag + "/>";
}

// The offset stored when there is no further element. It lies behind the end of any text with
// fewer than 4,294,967,295 characters.
static constexpr quint32 nothingLeft = std::numeric_limits<quint32>::max();

// Returns the first element, with or without its tags. An empty element, <tag/>, returns an empty text. If
// the opening tag has attributes, they count as part of the content.
static QString firstElement(const QString &s, const QString &tag, bool withTags)
{
    QString opening = '<' + tag + '>';
    qsizetype start = find(s, opening, 0);
    if (start < 0) {
        // Without the ">", the search also finds a tag with attributes. For <a x="1">b</a>, the
        // content then begins right after "<a".
        opening.chop(1);
        start = find(s, opening, 0);
        if (start >= 0 && find(s, emptyElement(tag), start) == start)
            return "";
    }
    const qsizetype content = start + opening.size();
    const qsizetype contentEnd = find(s, closingTag(tag), 0);
    // A missing closing tag gives -1, which is less than any content position, so the second test
    // covers it too.
    if (start < 0 || contentEnd < content)
        return {};
    // For the tag "a" in "x<a>bc</a>", start is 1, content is 4 and contentEnd is 6. The result is
    // "bc", or with tags the 6 + 4 - 1 = 9 characters from position 1.
    return withTags ? s.sliced(start, contentEnd + closingTag(tag).size() - start)
                    : s.sliced(content, contentEnd - content);
}

QString XMLTagContent(const QString &s, const QString &tag)
{
    return firstElement(s, tag, false);
}

QString XMLTagContentWithTag(const QString &s, const QString &tag)
{
    return firstElement(s, tag, true);
}

bool XMLTagContentBOOL(const QString &s, const QString &tag)
{
    // A missing element gives a null text, which counts as false.
    return isEqualToString(XMLTagContent(s, tag), "YES", false);
}

// Made for loops: begin with an offset of 0 and call again until the result is null. In
// "<a>1</a><a>2</a>", the first call returns "1" and moves the offset to 8, the second returns "2"
// and moves it to 16.
QString XMLTagContent(const QString &s, const QString &tag, quint32 *offset)
{
    const QString opening = '<' + tag + '>';
    const qsizetype start = find(s, opening, *offset);
    const qsizetype content = start + opening.size();
    const qsizetype contentEnd = start < 0 ? -1 : find(s, closingTag(tag), content);
    if (contentEnd >= 0) {
        *offset = quint32(contentEnd + closingTag(tag).size());
        return s.sliced(content, contentEnd - content);
    }
    // If an opening tag was found but no closing one, no empty element is looked for, and the
    // search is over.
    const qsizetype empty = start < 0 ? find(s, emptyElement(tag), *offset) : -1;
    *offset = empty < 0 ? nothingLeft : quint32(empty + emptyElement(tag).size());
    // Null means that nothing was found, while an empty element gives a text that is empty but not
    // null.
    return empty < 0 ? QString() : QString("");
}

QString getEntireNthXMLTag(const QString &s, const QString &tag, quint32 index)
{
    QString opening = '<' + tag + '>';
    qsizetype start = 0, end = 0;
    // The index counts from 0. The counter has 64 bits because a 32-bit one could never exceed the
    // largest index, and the loop wouldn't end.
    for (quint64 i = 0; i <= index; ++i) {
        start = find(s, opening, end);
        if (start < 0) {
            // The space keeps "<a" from matching a longer name such as "<ab".
            opening = '<' + tag + ' ';
            start = find(s, opening, end);
        }
        const qsizetype closing = start < 0 ? -1 : find(s, closingTag(tag), start);
        if (closing < 0)
            return {};
        end = closing + closingTag(tag).size();
    }
    return s.sliced(start, end - start);
}

QString xmlAttribute(const QString &s, const QString &name, const QString &quote)
{
    // The caller says which quotation mark the text uses. For the name "id" in <a id="7">, start
    // is 3, value is 7 and end is 8, which gives "7".
    const QString beginning = name + '=' + quote;
    const qsizetype start = find(s, beginning, 0);
    const qsizetype value = start + beginning.size();
    const qsizetype end = start < 0 ? -1 : find(s, quote, value);
    return end < 0 ? QString() : s.sliced(value, end - value);
}

// Changes nothing if there is no complete element.
bool xmlExtractTag(const QString &s, QString *tag, QString *content)
{
    const qsizetype opening = s.indexOf('<');
    const qsizetype bracket = opening < 0 ? -1 : s.indexOf('>', opening);
    // The content ends at the next "<", whichever tag that begins. The tag is returned with its
    // attributes.
    const qsizetype next = bracket < 0 ? -1 : s.indexOf('<', bracket);
    if (next < 0)
        return false;
    *tag = s.sliced(opening + 1, bracket - opening - 1);
    // Callers that need only the tag can pass null for the content.
    if (content)
        *content = s.sliced(bracket + 1, next - bracket - 1);
    return true;
}
