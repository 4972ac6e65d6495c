/*
 * Reads and changes single values in the text of a file without parsing the rest. Both ways first
 * cut the text at the content tag, so that equal tags in the contents aren't touched, and then
 * look for the element. The text before and after it stays as it is.
 */
#include "catalog/filetrees/filevalues.h"

namespace {

struct Element {
    qsizetype start = -1, content = -1, contentEnd = -1, end = -1; // -1 means there is none
};

QByteArray opening(const char *tag)
{
    return '<' + QByteArray(tag) + '>';
}

Element findElement(QByteArrayView text, const char *tag)
{
    const QByteArray closing = "</" + QByteArray(tag) + '>';
    const qsizetype start = text.indexOf(opening(tag));
    const qsizetype contentEnd = start < 0 ? -1 : text.indexOf(closing, start);
    if (contentEnd < 0)
        return {};
    // For "<a>xy</a>", this is {0, 3, 5, 9}.
    return {start, start + opening(tag).size(), contentEnd, contentEnd + closing.size()};
}

}

QByteArrayView FileValues::head(QByteArrayView text) const
{
    const qsizetype end = contentTag ? text.indexOf(opening(contentTag)) : -1;
    return end < 0 ? text : text.first(end);
}

QByteArray FileValues::find(QByteArrayView text, const char *tag) const
{
    const QByteArrayView values = head(text);
    const Element element = findElement(values, tag);
    if (element.start < 0)
        return {};
    return values.sliced(element.content, element.contentEnd - element.content).toByteArray();
}

QByteArray FileValues::replaced(const QByteArray &text, const char *tag, const QByteArray &value) const
{
    const QByteArrayView values = head(text);
    const qsizetype root = values.indexOf(opening(rootTag));
    if (root < 0)
        return {};
    const QByteArray written = value.isEmpty() ? QByteArray() : opening(tag) + value + "</" + tag + '>';
    QByteArray changed = text;
    // Positions in `values` also fit `changed`, because both begin at the same place.
    if (const Element old = findElement(values, tag); old.start >= 0) {
        // Also removes the line break, or an empty line would remain.
        const bool emptiesLine = written.isEmpty() && values.sliced(old.end).startsWith('\n');
        return changed.replace(old.start, old.end - old.start + emptiesLine, written);
    }
    return written.isEmpty() ? changed : changed.insert(root + opening(rootTag).size(), '\n' + written);
}
