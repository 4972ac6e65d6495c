// A program that has a shared database folder open and synchronizes it, with much shorter intervals than
// usual. It reads one command per line, with words separated by "|", and answers each with one line.
#include "catalog/database/coresync.h"
#include "catalog/database/database.h"
#include "catalog/fixtures/samplecatalog.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogadding.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderdata.h"
#include "core/base/runloop.h"
#include "core/preferences/preferences.h"

#include <QCoreApplication>
#include <QDir>
#include <QSocketNotifier>
#include <QThreadPool>
#include <iostream>

namespace {
using Words = QStringList;

quint32 catalog(const QString &name)
{
    return dbGetCatalogIDFromName(name);
}

// An empty name stands for the top level, which has the ID 0, so "move" with an empty last word
// takes a catalog out of its folder.
quint32 folder(const QString &name)
{
    return name.isEmpty() ? 0 : dbFindCatFolderByName(name);
}

int add(const Words &words)
{
    NewCatalog fresh;
    // value() gives an empty string if the line has no third word, and folder() turns that into
    // the top level. The name in words[1] is required.
    fresh.block.mCatFolderID = folder(words.value(2));
    fresh.fields.insert(CatalogField::Name, words[1].toUtf8());
    fresh.data = sampleItems({{"a", 1}, {"b", 1}});
    return lsAddNewCatalog(std::move(fresh));
}

// Takes the first catalog in the list, because the other computer may be renaming it at this moment.
int write(const Words &words)
{
    const CatalogList::List list = CatalogList::singleton().all();
    return list.empty() ? -1 : setComment(list.front(), words[1], words[2].toUtf8());
}

// The first word of a line selects the command and stays in the list, so arguments start at w[1].
// The words are read without a check of their number. Functions that return a bool or an ID are
// turned into 0 for success and -1 for failure, while the others pass on their own result.
const std::map<QString, std::function<int(const Words &)>> commands = {
    {"add", add},
    {"write", write},
    {"rename", [](const Words &w) { return dbSetCatalogName(catalog(w[1]), w[2]); }},
    {"move", [](const Words &w) { return lsMoveCatalog(catalog(w[1]), folder(w[2]), NameClash::Refuse); }},
    {"delete", [](const Words &w) { return killCatalog(catalog(w[1]), true) ? 0 : -1; }},
    {"add folder", [](const Words &w) { return lsCreateNewCatalogFolder(0, w[1]) ? 0 : -1; }},
    {"rename folder", [](const Words &w) { return dbSetCatalogFolderName(folder(w[1]), w[2]); }},
    {"move folder",
        [](const Words &w) { return lsMoveCatFolder(folder(w[1]), folder(w[2]), NameClash::Refuse); }},
    {"comment folder", [](const Words &w) { return dbSetCatalogFolderComment(folder(w[1]), w[2]); }},
    {"delete folder", [](const Words &w) { return lsKillCatFolder(folder(w[1])); }},
    {"save", [](const Words &) { return VXCoreDatabase::instance()->saveChangedCatalogs(), 0; }},
    {"may quit",
        [](const Words &) {
            // Saves only if the database agrees to quit; otherwise nothing is saved and the answer
            // is Failed.
            return VXCoreDatabase::instance()->mayQuit() ? lsSaveCatalogs() : Result::Failed;
        }},
};

// Returns "Folder/(comment)" and "Folder/Catalog(comment of a,comment of b)".
QString show()
{
    // Paths are given relative to the database folder, so the answer doesn't depend on where that
    // folder lies.
    const QDir database(CatalogFolders::singleton().databasePath());
    const auto place = [&](quint32 id) {
        return id ? database.relativeFilePath(lsGetCatFolderPath(id)) + '/' : QString();
    };
    QStringList all;
    for (const dbCatFolderRecord &record : CatalogFolders::singleton().all())
        all << place(record.id) + '(' + record.comment + ')';
    for (const CatalogRef &one : CatalogList::singleton().all())
        all << place(one->block().mCatFolderID) + one->name() + '(' + comment(one, "a") + ','
                + comment(one, "b") + ')';
    // Sorting makes the answer independent of the order in which the two lists hold their entries.
    all.sort();
    return all.join(' ');
}

void answer()
{
    std::string line;
    // The end of the input ends the program, so it stops once the other side closes the pipe.
    if (!std::getline(std::cin, line))
        return QCoreApplication::quit();
    const Words words = QString::fromStdString(line).split('|');
    // at() throws for an unknown command instead of adding an empty function to the map.
    const QString result = words[0] == "show" ? show() : QString::number(commands.at(words[0])(words));
    // std::endl also flushes. Without that, the answer could stay in the buffer while the other
    // side waits for it.
    std::cout << result.toStdString() << std::endl;
}
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    QCoreApplication::setApplicationName("Tavrolind");
    VXPrefsManager::singleton().prefSetBOOL(true, "CoreSyncOn");
    VXCoreDatabase database;
    database.initWithPath(argv[1], true).logFailure("initWithPath");
    // Events have to run while the database loads. Commands are read only after this, so they find
    // the catalogs that are there already.
    while (!database.doneLoading())
        RunLoop::runFor(0.005);
    RunLoop::every(0.001, &database, [&] { database.sync()->runFolderSyncTask(); });
    // Descriptor 0 is the standard input. Waiting for it in the event loop lets the
    // synchronization go on between commands, which a blocking read would stop.
    QSocketNotifier input(0, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, answer);
    application.exec();
    // Tasks in the pool may still use the database, which is destroyed at the end of main().
    QThreadPool::globalInstance()->waitForDone();
}
