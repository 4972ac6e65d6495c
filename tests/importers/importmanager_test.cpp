#include "core/text/common.texts.h"
#include "importers/importmanager.h"

#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderactions.h"
#include "cataloging/workbench/workbench.h"
#include "core/base/runloop.h"
#include "core/feedback/modalprogress.h"

#include <QTest>

namespace {
// Is offered all ".txt" files, and knows those whose names begin with its letter.
class LetterImporter final : public VextalImporterProtocol {
public:
    LetterImporter(QChar letter, QStringList *tried)
        : m_letter(letter)
        , m_tried(tried)
    {
    }
    QString translatedNameForMenu() const override { return m_letter; }
    bool canImportFile(const QString &path) const override { return path.endsWith(".txt"); }
    bool canIgnoreInvisibleItems() const override { return true; }
    void setIgnoreInvisibles(bool ignores) override { m_ignores = ignores; }
    qint64 importFile(const QString &path, quint32 folder, VXImporterProgressProtocol &progress) override
    {
        *m_tried << QString("%1 %2 %3%4").arg(m_letter, path).arg(folder).arg(m_ignores ? " visible" : "");
        progress.initProgress("Import", {}, 10'000'000'000, Text::Cancel);
        if (path == "stopped.txt")
            VXModalProgress::sharedProgress().cancelTheProgress();
        return !progress.setProgressValue(3) && path.startsWith(m_letter) ? 0 : -1;
    }

private:
    const QChar m_letter;
    QStringList *const m_tried;
    bool m_ignores = true;
};

VXImportManager::Importers importers(QStringList *tried)
{
    VXImportManager::Importers list;
    for (const QChar letter : QString("ab"))
        list.push_back(std::make_unique<LetterImporter>(letter, tried));
    return list;
}
}

TEST(ImportManager, StartsOneOfEachKindInATickTheOldestFirst)
{
    Workbench bench;
    bench.write("first/");
    bench.write("second/");
    const quint32 folder = lsCreateNewCatalogFolder(0, "Shelf");
    QStringList tried;
    VXImportManager manager(importers(&tried));
    manager.addPathForCataloging({}, 0);
    manager.addPathForCataloging(bench.path("first"), folder);
    manager.addPathForCataloging(bench.path("second"), 0);
    manager.importFile("a1.txt", 7);
    manager.importFile("a2.txt", 0);
    {
        const RunLoop::ModalScope dialog;
        manager.doPeridicalTasks();
        const CatalogingOutcome first = bench.waitForEnd();
        EXPECT_EQ(CatalogList::singleton().find(first.catalog)->block().mCatFolderID, folder);
        RunLoop::runFor(0.3); // the timer holds back
        EXPECT_EQ(tried, QStringList("a a1.txt 7"));
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return manager.isIdle(); }, 60'000));
    EXPECT_EQ(bench.waitForEnd().sourcePath, bench.path("second"));
    EXPECT_EQ(tried.size(), 2);
}

TEST(ImportManager, WaitsForTheDatabase)
{
    QStringList tried;
    VXImportManager manager(importers(&tried));
    manager.importFile("a.txt", 0);
    manager.doPeridicalTasks();
    EXPECT_TRUE(tried.isEmpty());
    const Workbench bench;
    EXPECT_TRUE(QTest::qWaitFor([&] { return tried.size() == 1; }, 60'000));
}

TEST(ImportManager, TriesImportersInTheirOrderAndSaysOnceThatNoneKnewTheFile)
{
    Workbench bench;
    bench.prefer("ImporterIgnoreInvisibleItemsCheckbox", true);
    bench.write("folder.txt/");
    QStringList tried;
    LetterImporter chosen('c', &tried);
    const struct {
        QString path;
        QStringList tried;
        int alerts = 0;
        VextalImporterProtocol *importer = nullptr;
    } cases[] = {
        {"a.txt", {"a a.txt 0"}},
        {"b.txt", {"a b.txt 0", "b b.txt 0"}},
        {"x.txt", {"a x.txt 0", "b x.txt 0"}, 1},
        {"stopped.txt", {"a stopped.txt 0"}},
        {"a.csv", {}},
        {bench.path("folder.txt"), {}},
        {"c.csv", {"c c.csv 0 visible"}, 0, &chosen},
    };
    VXImportManager manager(importers(&tried));
    for (const auto &test : cases) {
        manager.importFile(test.path, 0, test.importer);
        manager.doPeridicalTasks();
        EXPECT_EQ(std::exchange(tried, {}), test.tried);
        EXPECT_EQ(std::exchange(bench.alerts, {}).size(), test.alerts) << qPrintable(test.path);
        EXPECT_FALSE(VXModalProgress::sharedProgress().isVisible());
    }
}
