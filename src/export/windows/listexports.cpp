/*
 * Takes a list export from the first question to the final message. Catalogs go through
 * expMultiCats(), while albums and found items share exportMembers(). Both paths show the settings
 * dialog, read the choices it saved, and then ask for a file or a folder, depending on the format.
 * Because data can change while dialogs are open, both check it again before writing. The writing
 * runs as a job in runExport(), and its outcome is reported once the job has ended.
 */
#include "export/windows/listexports.h"

#include "catalog/entries/itemsasseen.h"
#include "catalog/items/realitem.h"
#include "catalog/storage/cataloglist.h"
#include "controls/dialogs/folderdialog.h"
#include "controls/dialogs/savedialog.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/sounds.h"
#include "core/files/fileengine.h"
#include "core/text/countedtext.h"
#include "core/text/stringutils.h"
#include "export/lists/canisterexporter.h"
#include "export/lists/textlist.h"
#include "export/lists/xmllist.h"
#include "export/windows/exportsettingscontroller.h"
#include "export/windows/lists.texts.h"
#include "export/windows/windows.texts.h"
#include "search/findsource.h"
#include "search/found/founditems.h"

#include <QDir>

namespace {
using ListJob = std::function<ListOutcome(Progress &)>;

// The work must be finished when runJob() returns, as callers pass lambdas that fill their local
// variables and read these right afterwards. The sound marks the end of the job, whether it
// succeeded or not.
int runExport(const QString &title, quint64 total, const JobWork &work)
{
    const int result = runJob({title, Text::WritingFiles, total}, work);
    ask<Sounds>()->playShortSound();
    return result;
}

// Runs the export and shows at most one message.
void runListExport(const QString &title, quint64 total, const ListJob &job)
{
    // Lives outside the job because the messages below need more than the result code.
    ListOutcome outcome;
    const int result = runExport(title, total, [&](Progress &progress) {
        outcome = job(progress);
        return outcome.result;
    });
    QStringList missing;
    if (!outcome.unreadCatalogs.isEmpty())
        missing << Text::CatalogsNotRead(outcome.unreadCatalogs.join(", "));
    if (outcome.leftOut)
        missing << CountedText{Text::ItemOfUpdatedCatalog, Text::ItemsOfUpdatedCatalogs}(
            qsizetype(outcome.leftOut));
    // An error hides the notes about missing items, as the list is unusable or partial anyway.
    // Cancelling isn't reported as an error, but if something was already found missing, the
    // second message still appears.
    if (result && result != Result::Cancelled)
        ioErrorNameRef(Text::ToWriteExport, result, outcome.failed);
    else if (!missing.isEmpty())
        displayMessageAndInformation(Text::ExportIsIncomplete(), missing.join('\n'));
}

// Returns null if people cancel.
QString askForListFile(const QString &name, QWidget *parent)
{
    static const Pref<QString> lastFolder{"expLastFolder"};
    // The folder may have been deleted or its volume removed since the last export; the home
    // folder takes its place then.
    const QString last = lastFolder.get();
    const QString path = askWhereToSave(parent,
        {.title = Text::Export(),
            .folder = feLeadsToFolder(last) ? last : QDir::homePath(),
            .name = name,
            .suffix = "txt",
            .kind = Text::ListAsText(),
            .button = Text::Export()});
    // Remembers the folder, not the file, and leaves it unchanged on cancelling.
    if (!path.isNull())
        lastFolder.set(QFileInfo(path).path());
    return path;
}

QString askForListFolder(QWidget *parent, const QString &start = {})
{
    return askForFolder(parent, Text::Export(), Text::Export(), start);
}

bool exSettingsDialog(const QString &prompt, ListKind kind, QWidget *parent)
{
    // The dialog is gone after this line. Its choices remain in the preferences, where
    // ListSettings::chosen() finds them.
    return PMRExportSettingsController(prompt, kind, parent).exec() == QDialog::Accepted;
}

std::vector<CatalogRef> catalogsOf(const ItemList &items)
{
    std::vector<pmrToken> tokens;
    for (const ItemRef &item : items) {
        const RealItem real(*item);
        // An item inside a catalog stands for its catalog, so two files of one catalog add the
        // same token twice. Other items, such as catalog folders, use their own token.
        tokens.push_back(real.isItem() ? dbGetCatalogToken(real.catID) : item->realToken());
    }
    std::vector<CatalogRef> catalogs;
    for (const quint32 id : findBuildListOfCatalogs(FindSource::CurrentSelection, tokens)) {
        // IDs without a catalog in the list are skipped, so the result can be empty.
        if (const CatalogRef catalog = CatalogList::singleton().find(id))
            catalogs.push_back(catalog);
    }
    return catalogs;
}

// While a dialog is open, catalogs can be removed, and reloading the database assigns new IDs.
bool areStillThere(const std::vector<CatalogRef> &catalogs)
{
    // Comparing the catalogs catches both cases: a removed one is no longer found, and an ID that
    // now belongs to another catalog finds the wrong one.
    const auto gone = std::ranges::find_if(catalogs,
        [](const CatalogRef &catalog) { return CatalogList::singleton().find(catalog->id()) != catalog; });
    // Names the first catalog that is gone; one is enough to stop the export.
    if (gone != catalogs.end())
        tellCatalogHasChanged((*gone)->name());
    return gone == catalogs.end();
}

// The folder where Canister keeps its catalogs; null if it isn't installed.
QString canisterCatalogs()
{
    const QString folder = QDir::homePath() + "/Library/Application Support/Canister/Catalogs";
    return feLeadsToFolder(folder) ? folder : QString();
}

void exportToCanister(const std::vector<quint32> &ids, quint64 total, const QString &folder)
{
    // Copied out of the exporter, which exists just while the job runs.
    QString failedPath;
    quint64 leftOut = 0;
    const int result = runExport(Text::ExportCatalogs(), total, [&](Progress &progress) {
        TavCanisterExporter exporter(progress);
        const Result error = exporter.exportCatalogs(ids, folder);
        failedPath = exporter.failedPath();
        leftOut = exporter.leftOut();
        return int(error);
    });
    // Has to come before the test for errors, because cancelling also gives a result other than
    // zero.
    if (result == Result::Cancelled)
        return;
    if (result)
        ioErrorNameRef(Text::ToWriteExport, result, failedPath);
    else if (leftOut)
        displayMessageAndInformation(Text::ExportIsComplete(),
            CountedText{Text::ItemWithoutPlace, Text::ItemsWithoutPlace}(qsizetype(leftOut)));
    else
        displayMessage(Text::ExportIsComplete());
}

void exportMembers(const ItemRef &collection, const QString &prompt, QWidget *parent)
{
    // Kept from before the dialogs, to recognize the collection afterwards.
    const QString name = collection->name();
    if (!exSettingsDialog(prompt, ListKind::Members, parent))
        return;
    const ListSettings settings = ListSettings::chosen();
    // XML is written into a folder, and the text formats into a single file. Canister isn't
    // offered for members.
    const bool isXml = settings.format == ListFormat::Xml;
    const QString place = isXml ? askForListFolder(parent) : askForListFile(name, parent);
    if (place.isNull())
        return;
    const ListMembers members(collection); // read again after the dialogs
    if (members.name() != name) // the album is gone, or another one has its ID now
        return tellCatalogHasChanged(name);
    // People can search again, but a partial list of an album may be all they wanted.
    const AfterStop afterStop = collection->isAlbum() ? AfterStop::KeepPart : AfterStop::KeepNothing;
    runListExport(members.name(), quint64(members.count()), [&](Progress &progress) {
        return isXml ? exportMembersToXML(members, settings, place, progress)
                     : exportMembersToText(members, settings, place, afterStop, progress);
    });
}
}

void expMultiCats(const ItemList &items, QWidget *parent)
{
    const std::vector<CatalogRef> catalogs = catalogsOf(items);
    // Nothing to export, so no dialog appears.
    if (catalogs.empty())
        return;
    const QString firstName = catalogs.front()->name();
    const bool isOne = catalogs.size() == 1;
    const QString count = Text::ManyCatalogs(int(catalogs.size()));
    // With files selected, the prompt has to say that their whole catalog will be exported: two
    // files from "Photos" lead to one catalog and the text for WholeCatalog, not CatalogNamed.
    const bool haveSelectedFiles =
        std::ranges::any_of(items, [](const ItemRef &item) { return RealItem(*item).isItem(); });
    const TextID ofOne = haveSelectedFiles ? Text::WholeCatalog : Text::CatalogNamed;
    if (!exSettingsDialog(isOne ? ofOne(firstName) : count, ListKind::Catalogs, parent))
        return;

    // Read after the dialog was accepted, since the dialog changes these preferences.
    const ListSettings settings = ListSettings::chosen();
    const QString baseName = isOne ? firstName : count;
    const bool isText = settings.format == ListFormat::Text || settings.format == ListFormat::IndentedText;
    const bool isCanister = settings.format == ListFormat::Canister;
    const QString place = isText ? askForListFile(baseName, parent)
                                 : askForListFolder(parent, isCanister ? canisterCatalogs() : QString());
    // The last dialog is closed here, so the check covers changes made during either of them.
    if (place.isNull() || !areStillThere(catalogs))
        return;

    // Collected after the check and not earlier, because an ID from before the dialogs could mean
    // another catalog by now.
    std::vector<quint32> ids;
    quint64 total = 0;
    for (const CatalogRef &catalog : catalogs) {
        ids.push_back(catalog->id());
        // The total for the progress display: catalogs with 1000 and 500 items give 1500.
        total += catalog->block().mNumberOfItems();
    }
    if (isCanister)
        return exportToCanister(ids, total, place);
    runListExport(Text::ExportCatalogs(), total, [&](Progress &progress) {
        return isText
            ? exportManyCatalogs(ids, settings, place, progress)
            : exportCatalogsToXML(ids, settings, place + '/' + feColonNameForString(baseName), progress);
    });
}

void exportAlbum(const ItemRef &album, QWidget *parent)
{
    exportMembers(album, album->name(), parent);
}

void exportFoundItems(QWidget *parent)
{
    constexpr CountedText title = {Text::OneFoundItem, Text::ManyFoundItems};
    // The title gives the number of found items, as the set has no name that people chose.
    // exportMembers() uses it as the prompt, and the set's own name for the file.
    exportMembers(VextalItem::itemWithFoundSet(0), title(dbFoundItemsGetAmount()), parent);
}
