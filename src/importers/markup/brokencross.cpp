/*
 * Turns an XML list of discs into catalogs, one for each disc element. A disc reader is created
 * while the XML stream is still at the disc's start tag, because its constructor takes the
 * attributes from there. Reading then has two passes: the first stores the nested elements in a
 * flat list linked by positions, the second walks that list and adds folders and files to the
 * catalog. The discs share one stream that only moves forward, so one must be read to its end
 * before the next starts.
 */
#include "importers/markup/markup.h"
#include "importers/markup/markup.texts.h"
#include "importers/markup/xmlexport.h"
#include "importers/values/laterfolders.h"

#include "catalog/records/fieldcodes.h"

namespace {

// A file or folder from one element. The first one is the disc itself.
struct BrokenCrossItem {
    QString name;
    quint64 size = 0;
    TMTime modified = 0;
    bool isFolder = true;
    quint32 firstInside = 0, next = 0; // positions in the list; 0: none
};

TMTime dateOf(const QXmlStreamAttributes &attributes)
{
    return convGetGermanDateTimeAsTMTime({{"Date", attributes.value("Date").toString()}}, "Date");
}

quint32 mediaKind(QStringView element)
{
    constexpr quint32 dvd = 6;
    if (element == u"CD_DVD")
        return dvd;
    if (element == u"Audio_CD")
        return VolumeType::AudioCD;
    return element == u"Network_Drive" ? quint32(VolumeType::Server) : 0;
}

class BrokenCrossDisc {
public:
    BrokenCrossDisc(XmlExport &xml, ListedCatalog &catalog)
        : m_xml(xml)
        , m_catalog(catalog)
    {
        const QXmlStreamAttributes attributes = xml.attributes();
        const auto text = [&](const char *name) {
            return attributes.value(QLatin1StringView(name)).toString();
        };
        catalog.setText(CatalogField::Name, text("Name"));
        catalog.setText(CatalogField::VolumeName, text("Name"));
        catalog.setText(CatalogField::Comment, Text::ImportedFromBrokenCross());
        catalog.setText(CatalogField::Comment, text("Description"));
        catalog.setText(CatalogField::OwnSerialNumber, text("Nummer")); // depends on the program's language
        catalog.setText(CatalogField::OwnSerialNumber, text("Number"));
        catalog.block().mVolumeType = mediaKind(xml.name());
        catalog.block().mCatalogUpdated = convTamblorTime2MacTime(dateOf(attributes));
    }

    // Reads up to the end of the disc's element, or of the file.
    void read(Progress &progress)
    {
        struct Open {
            quint32 folder = 0, last = 0;
        };
        std::vector<Open> open(1);
        // Ends when the disc's own end tag empties `open`, when the XML ends or has an error, or
        // when goesOn() says no. At first, m_items.back() is the disc itself, whose name is empty.
        while (!open.empty() && !m_xml.atEnd() && goesOn(progress, m_items.size(), m_items.back().name)) {
            const auto token = m_xml.readNext();
            if (token == QXmlStreamReader::EndElement)
                open.pop_back();
            if (token != QXmlStreamReader::StartElement)
                continue;
            const auto added = quint32(m_items.size());
            // The new item becomes the next one of the item before it in the same folder, or the
            // folder's first. If a disc has folder A with a.txt in it, and then b.txt, their
            // positions are 1, 2 and 3: the disc's firstInside is 1, A's firstInside is 2 and A's
            // next is 3. Don't use `around` after open.push_back(), which can move it.
            Open &around = open.back();
            (around.last ? m_items[around.last].next : m_items[around.folder].firstInside) = added;
            around.last = added;
            m_items.push_back(itemHere());
            // A folder's end tag arrives in this loop and removes its entry. A file has no entry,
            // so its end tag is consumed here; otherwise it would close the folder around it.
            if (m_items.back().isFolder)
                open.push_back({added});
            else
                m_xml.skipCurrentElement();
        }
        // Add everything that was read, even after Stop.
        walkLaterFolders(AddedFolder(), UnseenProgress(),
            [this](
                const AddedFolder &folder, std::vector<AddedFolder> &found) { addContent(folder, found); });
    }

private:
    struct AddedFolder {
        quint32 item = 0; // index in m_items
        quint32 id = 0;
    };

    BrokenCrossItem itemHere() const
    {
        const QXmlStreamAttributes attributes = m_xml.attributes();
        return {
            .name = attributes.value("Name").toString(),
            .size = attributes.value("Size").toULongLong(),
            .modified = dateOf(attributes),
            .isFolder = m_xml.name() == u"File_Folder" || m_xml.name() == u"Dateiordner",
        };
    }

    void addContent(const AddedFolder &folder, std::vector<AddedFolder> &found)
    {
        // Position 0 is the disc, which lies in no folder, so 0 can end the list. Folders are
        // added at once because their content needs the id from addFolder().
        for (quint32 i = m_items[folder.item].firstInside; i; i = m_items[i].next) {
            const BrokenCrossItem &from = m_items[i];
            ListedItem item;
            item.name = from.name;
            item.size = from.size;
            item.modified = from.modified;
            if (from.isFolder)
                found.push_back({i, m_catalog.addFolder(item, folder.id)});
            else
                m_catalog.addFile(item, folder.id);
        }
    }

    XmlExport &m_xml;
    ListedCatalog &m_catalog;
    // Starts with the disc at position 0, so back() is valid before anything has been read.
    std::vector<BrokenCrossItem> m_items = std::vector<BrokenCrossItem>(1);
};

bool isBrokenCrossDisc(const QXmlStreamAttributes &attributes)
{
    // The root's name isn't looked at: these attributes alone decide whether a file is taken as a
    // single disc.
    return attributes.hasAttribute("Name") && attributes.hasAttribute("Date")
        && attributes.hasAttribute("Size");
}
}

// The file has an element for each disc with the tree of its files, either inside "Broken_X_Database" or, for
// a single disc, alone.
ImportOutcome readBrokenCross(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    XmlExport xml(request.path);
    if (!xml.readNextStartElement())
        return {ImportOutcome::OtherFormat, Text::InvalidXml()};
    if (xml.name() == u"Broken_X_Database") {
        // Stop is tested first because read() can then leave the stream in the middle of a disc,
        // where the next start tag isn't a disc.
        while (!progress.isCancelled() && xml.readNextStartElement()) {
            ListedCatalog &catalog = volumes.add();
            BrokenCrossDisc(xml, catalog).read(progress);
            if (!xml.hasError())
                catalog.keepEmpty();
        }
    } else if (isBrokenCrossDisc(xml.attributes())) {
        BrokenCrossDisc(xml, volumes.add()).read(progress);
    } else {
        return {ImportOutcome::OtherFormat};
    }
    return xml.outcome();
}
