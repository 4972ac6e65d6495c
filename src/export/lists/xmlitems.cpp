/*
 * Turns one item after another into an Item element with its ids, the chosen columns, annotations
 * and, if there is a thumbnail folder, a picture. The elements go through one ListWriter in a
 * fixed order, and empty texts leave no element. Errors don't interrupt an item: write() returns
 * them once the closing tag is written, and the caller decides whether to go on.
 */
#include "export/lists/xmlitems.h"

#include "core/base/format.h"
#include "core/files/unflushedfile.h"

void writeNumberElement(ListWriter &writer, const char *element, quint64 number)
{
    expWriteXMLTag(writer, QLatin1StringView(element), QString::number(number));
}

void writeIfAny(ListWriter &writer, const char *element, const QString &value)
{
    if (!value.isEmpty())
        expWriteXMLTag(writer, QLatin1StringView(element), value);
}

int XmlItems::write(const VextalItem &item, quint32 id, quint32 parent)
{
    m_writer.write(u"<Item>\n");
    writeNumberElement(m_writer, "itemID", id);
    writeNumberElement(m_writer, "parentID", parent);
    writeColumns(ExportedItem(item, m_neighbours));
    if (m_settings.has(ListPart::Annotations))
        writeAnnotations(item);
    writeIfAny(m_writer, "subtitles", item.VIDEOSubtitleInfo());
    writeIfAny(m_writer, "audioChannels", item.copyVideoChannelData("\n"));
    // A failed thumbnail doesn't return at once, so the Item element is still closed. Its error
    // then takes precedence over the writer's.
    const int error = m_thumbnailFolder.isNull() ? 0 : writeThumbnail(item);
    m_writer.write(u"</Item>\n");
    return error ? error : m_writer.error();
}

// Values that come from the same record are grouped in one element.
static const char *elementAround(ListPart::Code part)
{
    switch (part) {
    case ListPart::Song:
        return "ID3";
    case ListPart::Exif:
        return "EXIF";
    case ListPart::Iptc:
        return "IPTC";
    default:
        return nullptr;
    }
}

// Keeps the name of the open group in `around`. Two Song columns followed by an Exif column give
// one ID3 element and then one EXIF element. The columns of a group must be adjacent, or it's
// closed and opened again.
void XmlItems::writeColumns(const ExportedItem &item)
{
    const char *around = nullptr;
    const auto enter = [&](const char *element) {
        if (around)
            m_writer.write(QString("</%1>\n").arg(around));
        if (element)
            m_writer.write(QString("<%1>\n").arg(element));
        around = element;
    };
    for (const ExportedColumn *column : m_columns) {
        if (!item.hasRecordFor(column->part))
            continue;
        if (const char *element = elementAround(column->part); element != around)
            enter(element);
        writeIfAny(m_writer, column->element, column->value(item));
    }
    // Closes the last group, or does nothing if none is open.
    enter(nullptr);
}

void XmlItems::writeAnnotations(const VextalItem &item)
{
    QStringList values;
    const QStringList names = item.xmpCustomFields(&values);
    // Relies on `values` having an entry for each name, at the same index.
    for (qsizetype i = 0; i < names.size(); ++i) {
        if (!values[i].isEmpty())
            m_writer.write("<annotation name=\"" + xmlEscaped(names[i]) + "\">" + xmlEscaped(values[i])
                + "</annotation>\n");
    }
}

int XmlItems::writeThumbnail(const VextalItem &item)
{
    const QByteArray picture = item.hasPhotoThumbnail() ? item.photoThumbnailData() : QByteArray();
    if (picture.isEmpty())
        return Result::Ok;
    const pmrToken real = item.realToken();
    const quint32 id = real.isNull() ? item.itemSubID() : real.catItemID; // a file that isn't in any catalog
    // Item 42 of catalog 3 gives 3-42.jpg. The image element holds this name without the folder.
    const QString name = formatText("%u-%u.jpg", {real.catID, id});
    expWriteXMLTag(m_writer, QLatin1StringView("image"), name);
    return saveUnflushed(m_thumbnailFolder + '/' + name, picture);
}
