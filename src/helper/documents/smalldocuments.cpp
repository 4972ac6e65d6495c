/*
 * Gets the few words or the address from small files of several formats. Property lists are read
 * as dictionaries, other files as plain text of limited size, which is then searched for XML
 * elements or lines. webLocationText() tries three sources in turn, the last being clippingText().
 * A file that can't be read as text is treated like an empty one.
 */
#include "helper/documents/smalldocuments.h"

#include "core/formats/elementtext.h"
#include "helper/documents/documentrecords.h"
#include "metadata/readers/plaintext.h"

#include <QHash>
#include <QXmlStreamReader>

static constexpr quint32 largestSmallDocument = 1 << 20;

// Returns the text of the first element with each of these names.
static QHash<QString, QString> firstElements(const QString &document, const QStringList &names)
{
    QHash<QString, QString> found;
    QXmlStreamReader xml(document);
    // Malformed XML ends the loop early, but the elements found before the error are kept.
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement)
            continue;
        // The name comes without its namespace prefix. Later elements with the same name are
        // ignored.
        if (const QString name = xml.name().toString(); names.contains(name) && !found.contains(name))
            found.insert(name, readWholeElementText(xml));
    }
    return found;
}

QString webLocationText(const QString &path, quint32 limit)
{
    QString address = dictionaryInFile(path).value("URL").toString();
    if (address.isEmpty()) {
        const QString document = plainTextOf(path, largestSmallDocument).value_or(QString());
        // Without a usable "URL" entry, the first string element in the file is taken as the
        // address.
        address = firstElements(document, {"string"}).value("string");
    }
    return address.isEmpty() ? clippingText(path, limit) : address;
}

QString internetShortcutText(const QString &path)
{
    const QString document = plainTextOf(path, largestSmallDocument).value_or(QString());
    bool isInSection = false;
    // "\r\n" becomes two line breaks. The empty line between them matches nothing below.
    for (const QString &untrimmed : QString(document).replace('\r', '\n').split('\n')) {
        const QString line = untrimmed.trimmed();
        if (line.startsWith('['))
            isInSection = line == "[InternetShortcut]";
        else if (isInSection && line.startsWith("URL=", Qt::CaseInsensitive))
            return line.section('=', 1);
    }
    return {};
}

QString clippingText(const QString &path, quint32 limit)
{
    const QVariantMap forms = dictionaryInFile(path).value("UTI-Data").toMap();
    return beginningOf(forms.value("public.utf8-plain-text").toString(), limit);
}

QString miReadiTunesProducerMetadata(const QString &path)
{
    const struct {
        const char *label;
        QStringList elements; // the first existing one is used
    } rows[] = {
        {"Provider", {"provider"}},
        {"Vendor-ID", {"vendor_id"}},
        {"Title", {"title_display_unlimited", "GlobalTitleName", "title"}},
        {"Synopsis", {"synopsis"}},
    };
    const QString document = plainTextOf(path, largestSmallDocument).value_or(QString());
    if (document.isEmpty())
        return {};
    QString text;
    for (const auto &row : rows) {
        const QHash<QString, QString> found = firstElements(document, row.elements);
        // The order in the table decides, not the order in the file: "GlobalTitleName" is
        // preferred to "title" even if it comes later. Rows without a match are left out.
        const auto name = std::ranges::find_if(row.elements, [&](auto &one) { return found.contains(one); });
        if (name != row.elements.end())
            text += QLatin1String(row.label) + ":\n" + found[*name] + "\n\n";
    }
    // The whole file follows even if none of the values were found.
    return text + "\n\n" + document;
}
