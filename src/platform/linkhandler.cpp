/*
 * Writes a desktop entry that starts this program with a link, then has the desktop's tools make
 * it the default for the scheme. The entry must be in its folder before the tools run, because
 * they refer to it.
 */
#include "platform/linkhandler.h"

#include "platform/childprocess.h"

#include <QCoreApplication>
#include <QDir>
#include <QRegularExpression>
#include <QSaveFile>
#include <QStandardPaths>
#include <cerrno>

namespace platform {

QString execArgument(const QString &argument)
{
    static const QRegularExpression plain("^[-A-Za-z0-9_./:+,@=]+$");
    if (plain.match(argument).hasMatch())
        return argument; // xdg-open does not know quotes
    QString quoted;
    // For "/opt/a b%c" the result has quotes around it and %% for the percent sign, which would
    // otherwise begin a field code. A dollar sign becomes \$ here and \\$ in the file.
    for (const QChar c : argument) {
        if (QStringView(u"\"`$\\").contains(c))
            quoted += '\\';
        quoted += c == u'%' ? QString("%%") : QString(c);
    }
    return '"' + quoted.replace('\\', "\\\\") + '"'; // each value of an entry is escaped once more
}

int openLinksWithUs(const QString &scheme, const QString &entryName, const QString &programName)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
    const QString handled = "x-scheme-handler/" + scheme;
    const QString entry = "[Desktop Entry]\nType=Application\nName=" + programName
        + "\nExec=" + execArgument(QCoreApplication::applicationFilePath())
        + " %u\nNoDisplay=true\nMimeType=" + handled + ";\n";
    // An older entry is replaced only by commit(), so a failed write leaves it as it was.
    QSaveFile file(folder + '/' + entryName);
    if (!QDir().mkpath(folder) || !file.open(QFile::WriteOnly) || file.write(entry.toUtf8()) < 0
        || !file.commit())
        return EACCES;
    constexpr int timeLimitMs = 10'000;
    const QString updater = findProgram("update-desktop-database"); // some desktops only read what it writes
    // The result is ignored; xdg-mime alone decides whether this succeeded.
    if (!updater.isNull())
        runChild(updater, {folder}, timeLimitMs);
    const QString chooser = findProgram("xdg-mime");
    if (chooser.isNull())
        return ENOENT;
    return runChild(chooser, {"default", entryName, handled}, timeLimitMs).exitCode == 0 ? 0 : EIO;
}
}
