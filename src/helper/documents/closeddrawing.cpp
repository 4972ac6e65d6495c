#include "helper/documents/closeddrawing.h"

#include "core/formats/imagedata.h"

#include <QXmlStreamReader>
#include <QXmlStreamWriter>

static bool hasLocalName(QStringView qualified, QStringView local)
{
    return qualified.sliced(qualified.lastIndexOf(u':') + 1).compare(local, Qt::CaseInsensitive) == 0;
}

// Encodes the picture again, so that the renderer gets exactly the bytes that were checked here. Otherwise,
// another drawing could pass as a bitmap and refer to files.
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
    reader.setNamespaceProcessing(false); // the renderer compares prefixes literally
    while (!reader.atEnd()) {
        reader.readNext(); // drops processing instructions, because they can refer to style sheets
        if (reader.isStartElement())
            copyStart(reader, writer);
        else if (reader.isEndElement())
            writer.writeEndElement();
        else if (reader.isCharacters())
            writer.writeCharacters(reader.text().toString());
    }
    return reader.hasError() ? QByteArray() : closed;
}
