/*
 * Gives the cataloging benchmarks a database to work in, a clock, and a way to run cataloging to
 * its end. A BenchDatabase has to exist first, as it makes the application and loads the database.
 * A request from requestFor is then started by the caller, and waitForCatalog turns the event loop
 * until the outcome arrives and gives back the catalog's ID. Failures end the program, so a
 * printed time belongs to a complete run.
 */
#pragma once

#include "catalog/database/database.h"
#include "catalog/storage/cataloglist.h"
#include "cataloging/cataloging.h"
#include "cataloging/request/catalogingprefs.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"

#include <QDir>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QGuiApplication>
#include <QTemporaryDir>

// A program without a screen, with its own home folder and an empty database.
class BenchDatabase {
public:
    BenchDatabase(int &argc, char **argv)
    {
        // Set before the application and the database are made, so that they already find the
        // temporary home.
        for (const char *variable : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
            qputenv(variable, m_home.path().toUtf8());
        qputenv("QT_QPA_PLATFORM", "offscreen");
        m_application.emplace(argc, argv);
        Prefs::noDeviceIDFile.set(true);
        QDir(m_home.path()).mkdir("database");
        m_database.emplace().initWithPath(m_home.filePath("database"), false).logFailure("initWithPath");
        while (!m_database->doneLoading())
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }

private:
    // Members are destroyed from the last to the first: the database, the application, then the
    // folder they use.
    const QTemporaryDir m_home;
    std::optional<QGuiApplication> m_application;
    std::optional<VXCoreDatabase> m_database;
};

inline double secondsOf(const std::function<void()> &work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

inline double bestOf(const std::function<void()> &work)
{
    constexpr int rounds = 5;
    double best = secondsOf(work);
    for (int round = 1; round < rounds; ++round)
        best = std::min(best, secondsOf(work));
    return best;
}

inline quint32 waitForCatalog(int started, quint64 files)
{
    QEventLoop loop;
    CatalogingOutcome outcome{{}, started};
    Notifications::center().observe(Notify::CatalogingDone, &loop, [&](const CatalogingOutcome &object) {
        outcome = object;
        loop.quit();
    });
    // A start that failed sends no outcome to wait for; its code is already in outcome and is
    // reported below.
    if (started == 0)
        loop.exec();
    const CatalogRef catalog = CatalogList::singleton().find(outcome.catalog);
    // The result is tested first, because after a failure there may be no catalog to ask.
    if (outcome.result || catalog->needsSave() || catalog->block().mNumberOfFiles != files)
        qFatal("the run ended with %d, or the catalog is not whole", outcome.result);
    return outcome.catalog;
}

inline catSettingsBlock requestFor(const QString &folder)
{
    catSettingsBlock request;
    request.sourcePath = folder;
    setupCatalogingPrefs(request);
    // Set after the preferences are filled in, so they can't replace it. Repeated runs on a folder
    // then make new catalogs.
    request.duplicateMode = DuplicateMode::MakeNew;
    return request;
}
