#include "helper/documents/closeddrawing.h"

#include "core/formats/imagedata.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

static bool hasLocalName(QStringView qualified, QStringView local)
{
    return qualified.sliced(qualified.lastIndexOf(u':') + 1).compare(local, Qt::CaseInsensitive) == 0;
}

// Spelled anew, so that the renderer finds the very bytes that were looked at here: a drawing in place of the
// pixels could name files in its turn.
static QString embeddedPicture(QStringView reference)
{
    constexpr QStringView mark = u"base64,";
    const qsizetype start = reference.lastIndexOf(mark);
    if (!reference.startsWith(u"data") || start < 0)
        return {};
    const QByteArray bytes = QByteArray::fromBase64(reference.sliced(start + mark.size()).toLatin1());
    return isPictureOfPixels(bytes) ? "data:image/png;base64," + bytes.toBase64() : QString();
}

static void copyStart(const QXmlStreamReader &reader, QXmlStreamWriter &writer)
{
    const QStringView element = reader.qualifiedName();
    const bool isPicture = hasLocalName(element, u"image") || hasLocalName(element, u"feImage");
    writer.writeStartElement(element.toString());
    for (const QXmlStreamAttribute &attribute : reader.attributes()) {
        QString value = attribute.value().toString();
        if (hasLocalName(attribute.qualifiedName(), u"href")) {
            value = isPicture ? embeddedPicture(value.trimmed()) : value.trimmed();
            if (!value.startsWith(isPicture ? u"data:" : u"#"))
                continue;
        }
        writer.writeAttribute(attribute.qualifiedName().toString(), value);
    }
}

QByteArray closedDrawing(const QByteArray &svg)
{
    QByteArray closed;
    QXmlStreamWriter writer(&closed);
    QXmlStreamReader reader(svg);
    reader.setNamespaceProcessing(false); // the renderer goes by the prefixes as they are written
    while (!reader.atEnd()) {
        reader.readNext(); // processing instructions are left out: they name style sheets
        if (reader.isStartElement())
            copyStart(reader, writer);
        else if (reader.isEndElement())
            writer.writeEndElement();
        else if (reader.isCharacters())
            writer.writeCharacters(reader.text().toString());
    }
    return reader.hasError() ? QByteArray() : closed;
}
