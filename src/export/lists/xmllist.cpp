#include "export/lists/xmllist.h"

#include "catalog/items/vextalitem.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "core/files/fileengine.h"
#include "core/text/stringutils.h"
#include "export/lists/xmlitems.h"

#include <QDir>
#include <QFileInfo>

static constexpr QStringView xmlDeclaration = u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r";
static constexpr QStringView xmlRootOpens = u"<TavrolindCatalog>\r";
static constexpr QStringView xmlRootCloses = u"</TavrolindCatalog>\r";

namespace {
bool isEarlierExport(const QString &path)
{
    const QByteArray begin = xmlDeclaration.toUtf8() + xmlRootOpens.toUtf8();
    QFile file(path);
    return QFileInfo(path).isFile() && file.open(QFile::ReadOnly) && file.read(begin.size()) == begin;
}

// "NAME.xml", unless people have another file of that name.
QString pathForXml(const QString &basePath)
{
    const QString path = basePath + ".xml";
    if (!QFileInfo::exists(path) || isEarlierExport(path))
        return path;
    const QFileInfo base(basePath);
    return base.path() + '/' + feGetUniqueFileName(base.path(), base.fileName(), "xml");
}

QString thumbnailFolderFor(const ListSettings &settings, const QString &basePath)
{
    return settings.has(ListPart::Thumbnails) ? basePath + "-Thumbs" : QString();
}

int makeFolder(const QString &path)
{
    return path.isNull() || QDir().mkpath(path) ? 0 : fileResult(errno);
}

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

void openRoot(ListWriter &writer, const QString &name)
{
    writer.write(xmlRootOpens);
    expWriteXMLTag(writer, QLatin1StringView("name"), name);
}

class XmlCatalogs {
public:
    XmlCatalogs(const ListSettings &settings, Progress &progress, ListOutcome &outcome)
        : m_settings(settings)
        , m_progress(progress)
        , m_steps(progress)
        , m_outcome(outcome)
    {
    }

    Result writeFile(std::span<const quint32> catalogs, const QString &basePath);

private:
    int write(quint32 catalog, const QString &thumbnailFolder, ListWriter &writer);

    const ListSettings &m_settings;
    Progress &m_progress;
    ListSteps m_steps;
    ListOutcome &m_outcome;
};

int XmlCatalogs::write(quint32 id, const QString &thumbnailFolder, ListWriter &writer)
{
    const ManyItemReads reads;
    const CatalogSnapshot *catalog = catalogForList(id, m_outcome);
    if (!catalog)
        return Result::Ok;
    const QString name = catalog->catalog()->name();
    m_progress.setItemName(name);
    openRoot(writer, name);
    if (m_settings.has(ListPart::CatalogInformation))
        writeCatalogElements(*catalog, m_settings.dateForm, writer);
    XmlItems items(m_settings, thumbnailFolder, writer);
    int error = Result::Ok;
    for (quint64 i = 0; i < catalog->data().count() && !error && m_steps.next(); ++i) {
        const ItemRecord &item = *catalog->data().recordAt(i);
        error = items.write(
            VextalItem({ItemClass::Item, id, item.id}, {}, item.isFolder()), item.id, item.parent);
    }
    writer.write(xmlRootCloses);
    return error;
}

// At its end when the file is there.
Result writeOrAppend(const QString &path, const ListWork &work)
{
    if (QFileInfo::exists(path))
        return appendList(path, work);
    return writeList(path, [&work](ListWriter &writer) {
        writer.write(xmlDeclaration);
        return work(writer);
    });
}

Result XmlCatalogs::writeFile(std::span<const quint32> catalogs, const QString &basePath)
{
    const QString thumbnails = thumbnailFolderFor(m_settings, basePath);
    m_outcome.failed = thumbnails;
    if (const int error = makeFolder(thumbnails))
        return error;
    m_outcome.failed = pathForXml(basePath);
    return writeOrAppend(m_outcome.failed, [&](ListWriter &writer) {
        int error = Result::Ok;
        for (size_t i = 0; i < catalogs.size() && !error && !m_progress.isCancelled(); ++i)
            error = write(catalogs[i], thumbnails, writer);
        return error;
    });
}
}

ListOutcome exportCatalogsToXML(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &basePath, Progress &progress)
{
    ListOutcome outcome;
    XmlCatalogs all(settings, progress, outcome);
    if (settings.has(ListPart::Thumbnails)) {
        for (size_t i = 0; i < catalogs.size() && !outcome.result && !progress.isCancelled(); ++i) {
            const QString name = feColonNameForString(dbGetCatalogString(catalogs[i], CatalogString::Name));
            outcome.result = all.writeFile({&catalogs[i], 1}, basePath + '/' + name);
        }
    } else {
        outcome.result = all.writeFile(catalogs, basePath);
    }
    if (progress.isCancelled() && !outcome.result)
        outcome.result = Result::Cancelled;
    return outcome;
}

ListOutcome exportMembersToXML(
    const ListMembers &members, const ListSettings &settings, const QString &folder, Progress &progress)
{
    ListOutcome outcome;
    ListSteps steps(progress);
    const QString base = folder + '/' + feColonNameForString(members.name());
    const QString thumbnails = thumbnailFolderFor(settings, base);
    outcome.failed = thumbnails;
    if ((outcome.result = makeFolder(thumbnails)))
        return outcome;
    const QString path = pathForXml(base);
    outcome.failed = path;
    outcome.result = writeList(path, [&](ListWriter &writer) {
        writer.write(xmlDeclaration);
        openRoot(writer, members.name());
        XmlItems items(settings, thumbnails, writer);
        int error = Result::Ok;
        const bool isWhole = members.forEach(outcome, [&](VextalItem &item) {
            if (!steps.next())
                return false;
            const ItemRef real = item.realCatItem();
            error = items.write(*real, item.itemSubID(), item.parentToken().catItemID);
            return !error;
        });
        writer.write(xmlRootCloses);
        if (error || isWhole)
            return error;
        return int(feFileExists(path) ? Result::Cancelled : Result::Ok);
    });
    if (progress.isCancelled() && !outcome.result)
        outcome.result = Result::Cancelled;
    return outcome;
}
