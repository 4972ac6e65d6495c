// Measures the time from starting the program to its first picture with a list of 5,000 catalogs, after it
// was quit normally.
#include "app/appdelegate.h"
#include "app/application.h"
#include "browser/mainwindowcontroller.h"
#include "catalog/database/database.h"
#include "catalog/storage/catalogstorage.h"
#include "core/preferences/preferences.h"
#include "core/text/strings.h"
#include "support/quietsettings.h"

#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <cstdio>

// Plays two roles with one executable, told apart by whether there is an argument. Without one, it
// fills a temporary database folder with catalogs and then starts itself repeatedly, timing how
// long the child takes to write a line. With one, it is the program itself, which writes its
// number of catalogs once the window has been painted with the loaded database, and quits. The
// parent compares that number with catalogCount. The child finds the same folder through the
// environment variables set in main.
static constexpr int catalogCount = 5000;

static void makeCatalogs(const QString &database)
{
    for (int i = 0; i < catalogCount; ++i) {
        // Even numbers go to a numbered shelf: 250 goes to Shelf 2, so the 50 shelves get 50
        // catalogs each.
        const QString folder =
            database + QString(i % 2 ? "" : "/Shelf %1").replace("%1", QString::number(i / 100));
        const QByteArray name = "Disk " + QByteArray::number(i);
        QDir().mkpath(folder);
        const CatalogFields fields = {{CatalogField::Name, name},
            {CatalogField::Uuid, PMRStringCreateUUID().toUtf8()},
            {CatalogField::FullPath, folder.toUtf8() + '/' + name + ".tavrolind7"}};
        ItemData none;
        memNewDynArrayOf<ItemRecord>(none.items, 0);
        memNewFlexDynArray(none.fields, 0);
        if (CatalogStorage::saveNew(std::make_shared<Catalog>(dbmemCatBlock(), fields), none, nullptr) != 0)
            qFatal("no room for the catalogs");
    }
}

// Reports when the window has been painted with the database in it, and quits.
struct PaintWatch : QObject {
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Paint && VXCoreDatabase::instance()->doneLoading()) {
            // The filter sees the event before its receiver does, so the timer puts the report
            // after the painting.
            QTimer::singleShot(0, this, [] {
                std::printf("%d\n", VXCoreDatabase::instance()->numCatalogs());
                // Standard output is a pipe here, so without this the line would stay in the
                // buffer until the exit and the time would include quitting.
                std::fflush(stdout);
                QCoreApplication::exit();
            });
        }
        return false;
    }
};

static int beTheProgram(int argc, char **argv)
{
    VXApplication application(argc, argv);
    AppDelegate program;
    if (program.start({.unattended = true}))
        return 1;
    PaintWatch watch;
    application.installEventFilter(&watch);
    VXApplication::exec();
    program.terminateWithoutAsking();
}

static double secondsToStart()
{
    QProcess program;
    QElapsedTimer clock;
    clock.start();
    program.start(QCoreApplication::applicationFilePath(), {"program"});
    program.waitForReadyRead();
    // Taken before waiting for the exit, which is therefore not counted. A child that fails or
    // stays silent leaves no line, which reads as 0 and ends the benchmark.
    const double seconds = double(clock.nsecsElapsed()) / 1e9;
    if (program.readLine().trimmed().toInt() != catalogCount || !program.waitForFinished())
        qFatal("the program did not show all catalogs");
    return seconds;
}

int main(int argc, char **argv)
{
    if (argc > 1)
        return beTheProgram(argc, argv);
    const QTemporaryDir home;
    // The children inherit these, so they have to be set before the first start.
    for (const char *name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(name, home.filePath(name).toUtf8());
    writeQuietSettings();
    // Otherwise, your own running program would answer.
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    if (!qEnvironmentVariableIsSet("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QCoreApplication application(argc, argv);
    makeCatalogs(VXPrefsManager::singleton().prefDefaultDatabaseFolderPath());

    std::printf("first start, reading the database folder: %.3f s\n", secondsToStart());
    QList<double> times;
    for (int run = 0; run < 9; ++run)
        times << secondsToStart();
    // Of nine sorted times, index 4 is the median.
    std::ranges::sort(times);
    std::printf("start after a quit: median %.3f s, slowest %.3f s (target 0.5 s)\n", times[4], times.last());
}
