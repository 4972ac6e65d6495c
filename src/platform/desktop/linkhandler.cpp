#include "platform/desktop/linkhandler.h"

#include "platform/desktop/applications.h"
#include "platform/system/childprocess.h"

#include <QCoreApplication>
#include <QDir>
#include <QSaveFile>
#include <QStandardPaths>
#include <cerrno>

namespace platform {

int openLinksWithUs(const QString &scheme, const QString &entryName, const QString &programName)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
    const QString handled = "x-scheme-handler/" + scheme;
    const QByteArray entry = "[Desktop Entry]\nType=Application\nNoDisplay=true\n"
        + entryLine("Name", programName) + '\n'
        + entryLine("Exec", entryCommand({QCoreApplication::applicationFilePath(), "%u"})) + '\n'
        + entryLine("MimeType", handled + ';') + '\n';
    QSaveFile file(folder + '/' + entryName);
    if (!QDir().mkpath(folder) || !file.open(QFile::WriteOnly) || file.write(entry) < 0 || !file.commit())
        return EACCES;
    constexpr int timeLimitMs = 10'000;
    // Some desktops read only the files that this program writes.
    const QString updater = findProgram("update-desktop-database");
    if (!updater.isNull())
        runChild(updater, {folder}, timeLimitMs);
    const QString chooser = findProgram("xdg-mime");
    if (chooser.isNull())
        return ENOENT;
    return runChild(chooser, {"default", entryName, handled}, timeLimitMs).exitCode == 0 ? 0 : EIO;
}
}
