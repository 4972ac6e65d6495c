/*
 * Exports catalogs or a set of members as XML documents. XmlExport serves both: writeCatalog() and
 * writeMembers() each supply a function that writes the items, and write() adds the file name, the
 * thumbnail folder, the XML frame and the cleanup around it. m_outcome carries the result from
 * step to step, so a caller with several lists must ask goesOn() before each one. A stop isn't an
 * error while writing: the item loop ends, the root element is closed, and outcome() turns the
 * stop into Cancelled.
 */
#include "export/lists/xmllist.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "core/files/fileengine.h"
#include "core/text/stringutils.h"
#include "core/text/textformats.h"
#include "export/lists/xmlitems.h"
#include "export/photos/freenames.h"

#include <QDir>
#include <QFileInfo>

namespace {
// The tables pair element names with database codes, and their order is the order in the file.
// Numbers are written even if they are 0, whereas texts and dates are left out if empty.
void writeCatalogElements(const CatalogSnapshot &catalog, int dateForm, ListWriter &writer)
{
    static constexpr std::pair<const char *, CatalogNumber::Code> numbers[] = {
        {"size", CatalogNumber::VolumeSize}, {"unused", CatalogNumber::FreeSpace},
        {"files", CatalogNumber::Files}, {"folders", CatalogNumber::Folders}};
    static constexpr std::pair<const char *, CatalogString::Code> texts[] = {
        {"comment", CatalogString::Comment}, {"serial", CatalogString::SerialNumber},
        {"location", CatalogString::Location}, {"extra1", CatalogString::Extra1},
        {"extra2", CatalogString::Extra2}, {"extra3", CatalogString::Extra3},
        {"extra4", CatalogString::Extra4}, {"extra5", CatalogString::Extra5},
        {"hardware-serialnumber", CatalogString::DiskSerialNumber}};
    static constexpr std::pair<const char *, CatalogNumber::Code> dates[] = {
        {"crDate", CatalogNumber::VolumeCreated}, {"modDate", CatalogNumber::VolumeModified}};
    static constexpr std::pair<const char *, CatalogString::Code> kinds[] = {
        {"mediatype", CatalogString::MediaType}, {"filesystem", CatalogString::FileSystem},
        {"MCN", CatalogString::MediaCatalogNumber}};

    const quint32 id = catalog.block().mCatID;
    for (const auto &[element, number] : numbers)
        writeNumberElement(writer, element, dbGetCatalogIntegerData(id, number));
    for (const auto &[element, text] : texts)
        writeIfAny(writer, element, dbGetCatalogString(id, text));
    for (const auto &[element, date] : dates)
        writeIfAny(writer, element,
            exportMakeDateTimeString(MacSeconds(dbGetCatalogIntegerData(id, date)), dateForm));
    if (dbGetCatalogLabel(id))
        writeIfAny(writer, "label", dbGetCatalogString(id, CatalogString::LabelName));
    for (const auto &[element, text] : kinds)
        writeIfAny(writer, element, dbGetCatalogString(id, text));
}

class XmlExport {
public:
    XmlExport(const ListSettings &settings, Progress &progress)
        : m_settings(settings)
        , m_progress(progress)
        , m_steps(progress)
    {
    }

    void makeFolder(const QString &path);
    void writeCatalog(quint32 id, const QString &folder, const QString &fileName);
    void writeMembers(const ListMembers &members, const QString &folder);
    // Also false after an error, so one failed catalog ends the whole export.
    bool goesOn() const { return !m_outcome.result && !m_progress.isCancelled(); }
    ListOutcome outcome() const;

private:
    using Work = std::function<int(ListWriter &writer, XmlItems &items)>;
    void write(const QString &folder, const QString &fileName, const QString &title, const Work &work);

    const ListSettings &m_settings;
    Progress &m_progress;
    ListSteps m_steps;
    ListOutcome m_outcome;
};

void XmlExport::makeFolder(const QString &path)
{
    // Set before the attempt, so that a failure already has its path. It doesn't mean an error
    // while `result` is Ok.
    m_outcome.failed = path;
    if (!QDir().mkpath(path))
        m_outcome.result = fileResult(errno);
}

void XmlExport::write(const QString &folder, const QString &fileName, const QString &title, const Work &work)
{
    // This FreeNames is new for each call and remembers nothing. A second list of the same name
    // gets a number only because the first file is already on disk.
    const QString path = FreeNames(folder).take(fileName, "xml");
    QString thumbnails;
    bool hadThumbnails = false;
    if (m_settings.has(ListPart::Thumbnails)) {
        thumbnails = PMRStringStripExtension(path) + "-Thumbs";
        // mkpath() also succeeds for an existing folder, so this must be asked first. Only a
        // folder made here may be removed below.
        hadThumbnails = QFileInfo::exists(thumbnails);
        makeFolder(thumbnails);
        if (m_outcome.result)
            return;
    }
    m_outcome.failed = path;
    m_outcome.result = writeList(path, [&](ListWriter &writer) {
        writer.write(u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<TavrolindCatalog>\n");
        expWriteXMLTag(writer, QLatin1StringView("name"), title);
        XmlItems items(m_settings, thumbnails, writer);
        const int error = work(writer, items);
        writer.write(u"</TavrolindCatalog>\n");
        return error;
    });
    // `work` returns no error for a stop, so the shortened list keeps its thumbnails.
    if (m_outcome.result && !thumbnails.isEmpty() && !hadThumbnails)
        QDir(thumbnails).removeRecursively();
}

void XmlExport::writeCatalog(quint32 id, const QString &folder, const QString &fileName)
{
    const ManyItemReads reads;
    const CatalogSnapshot *catalog = catalogForList(id, m_outcome);
    if (!catalog)
        return;
    const QString name = catalog->catalog()->name();
    m_progress.setItemName(name);
    write(folder, fileName, name, [&](ListWriter &writer, XmlItems &items) {
        if (m_settings.has(ListPart::CatalogInformation))
            writeCatalogElements(*catalog, m_settings.dateForm, writer);
        int error = Result::Ok;
        // next() is asked last, so that no step is taken past the end or after an error.
        for (quint64 i = 0; i < catalog->data().count() && !error && m_steps.next(); ++i) {
            const ItemRecord &item = *catalog->data().recordAt(i);
            error = items.write(
                VextalItem({ItemClass::Item, id, item.id}, {}, item.isFolder()), item.id, item.parent);
        }
        return error;
    });
}

void XmlExport::writeMembers(const ListMembers &members, const QString &folder)
{
    const QString name = members.name();
    write(folder, feColonNameForString(name), name, [&](ListWriter &, XmlItems &items) {
        // The callback can only tell forEach() whether to go on, so the error gets out through
        // this variable. It stays Ok after a stop.
        int error = Result::Ok;
        members.forEach(m_outcome, [&](VextalItem &item) {
            if (!m_steps.next())
                return false;
            error = items.write(*item.realCatItem(), item.itemSubID(), item.parentToken().catItemID);
            return !error;
        });
        return error;
    });
}

ListOutcome XmlExport::outcome() const
{
    ListOutcome outcome = m_outcome;
    // An error from before the stop isn't replaced.
    if (m_progress.isCancelled() && !outcome.result)
        outcome.result = Result::Cancelled;
    return outcome;
}
}

ListOutcome exportCatalogsToXML(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &basePath, Progress &progress)
{
    XmlExport all(settings, progress);
    const QFileInfo base(basePath);
    // With the base path /Lists/Trip, one catalog without thumbnails becomes /Lists/Trip.xml, or
    // Trip 1.xml if that exists. Otherwise the lists go into a new folder, each named after its
    // catalog.
    if (catalogs.size() == 1 && !settings.has(ListPart::Thumbnails)) {
        all.writeCatalog(catalogs[0], base.path(), base.fileName());
        return all.outcome();
    }
    const QString folder = base.path() + '/' + feGetUniqueFolderName(base.path(), base.fileName());
    // If this fails, goesOn() is false and the loop doesn't start.
    all.makeFolder(folder);
    for (size_t i = 0; i < catalogs.size() && all.goesOn(); ++i) {
        const QString name = dbGetCatalogString(catalogs[i], CatalogString::Name);
        all.writeCatalog(catalogs[i], folder, feColonNameForString(name));
    }
    // Leaves no empty folder behind, for example if `catalogs` has no entries.
    QDir().rmdir(folder); // only works if it's empty
    return all.outcome();
}

ListOutcome exportMembersToXML(
    const ListMembers &members, const ListSettings &settings, const QString &folder, Progress &progress)
{
    XmlExport all(settings, progress);
    all.writeMembers(members, folder);
    return all.outcome();
}
