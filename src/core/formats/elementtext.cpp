/*
 * Counts open elements instead of recursing, and stops when the first one ends. After an XML
 * error, the text read so far is returned.
 */
#include "core/formats/elementtext.h"

#include <QXmlStreamReader>

QString readWholeElementText(QXmlStreamReader &xml)
{
    QString text;
    for (qsizetype depth = 1; depth > 0 && !xml.atEnd();) {
        xml.readNext();
        if (xml.isStartElement())
            ++depth;
        else if (xml.isEndElement())
            --depth;
        else if (xml.isCharacters() || xml.isEntityReference())
            text += xml.text();
    }
    return text;
}
