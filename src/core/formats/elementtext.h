#pragma once

#include <QString>

class QXmlStreamReader;

// The text of the element that has just started, including the text of all elements in it. Don't use Qt's own
// function: it calls itself for each level, so a small malicious file could overflow the stack.
QString readWholeElementText(QXmlStreamReader &xml);

// XML doesn't allow most control characters, not even as entities. Text that people paste can contain them.
inline bool isAllowedInXml(QChar c)
{
    return (c >= u' ' || c == u'\t' || c == u'\n' || c == u'\r') && c < QChar(0xFFFE);
}
