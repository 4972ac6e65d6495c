/*
 * Finds the programs that can open a file or link, starts them, and writes values for desktop
 * entries. Entries are read into a hash of keys and values, and applicationOf() turns those that
 * can be used into an Application. Its command keeps placeholders such as "%F" until launch()
 * decides how many processes are needed and start() fills in the paths. The same list of program
 * types serves to recognize files that would run and to leave out applications that would run
 * them.
 */
#include "platform/desktop/applications.h"

#include "platform/desktop/activation.h"

#include <QDirIterator>
#include <QLocale>
#include <QMimeDatabase>
#include <QProcess>
#include <QRegularExpression>
#include <QSet>
#include <QStandardPaths>
#include <algorithm>
#include <functional>

namespace platform {
namespace {
using Entry = QHash<QString, QString>;

// Reads only the main group, as others, such as those for actions, can have their own "Name" and
// "Exec". A file that can't be opened gives an empty entry.
Entry readEntry(const QString &path)
{
    QFile file(path);
    Entry entry;
    bool isInside = false;
    for (file.open(QIODevice::ReadOnly); file.isOpen() && !file.atEnd();) {
        const QString line = QString::fromUtf8(file.readLine()).trimmed();
        if (line.startsWith('['))
            isInside = line == u"[Desktop Entry]";
        else if (isInside && line.contains('='))
            entry.insert(line.section('=', 0, 0).trimmed(), line.section('=', 1).trimmed());
    }
    return entry;
}

std::optional<Application> applicationOf(const Entry &entry)
{
    // An empty entry has no command either, so it ends here as well.
    const QStringList command = QProcess::splitCommand(entry.value("Exec"));
    if (command.isEmpty() || entry.value("Hidden") == u"true" || entry.value("Terminal") == u"true"
        || QStandardPaths::findExecutable(command.first()).isEmpty())
        return {};
    // For "de_AT" this tries "Name[de_AT]", "Name[de]" and "Name", then falls back to the program
    // in the command.
    const QString locale = QLocale().name();
    const QString name = entry.value("Name[" + locale + ']',
        entry.value("Name[" + locale.section('_', 0, 0) + ']', entry.value("Name", command.first())));
    return Application{name, entry.value("Icon"), command};
}

bool isPlaceholder(const QString &argument)
{
    // "%%" is not a placeholder but stands for a percent sign.
    return argument.size() == 2 && argument[0] == u'%' && argument[1] != u'%';
}

// Each path is passed as a whole argument, so nothing in it can be interpreted as a command.
bool start(const Application &application, const QStringList &paths)
{
    const QStringList &command = application.command;
    QStringList arguments;
    bool hasPaths = false;
    for (const QString &argument : command.sliced(1)) {
        if (!isPlaceholder(argument))
            arguments << QString(argument).replace("%%", "%");
        else if (argument == "%c")
            arguments << application.name;
        else if (QStringView(u"fFuU").contains(argument[1]) && !std::exchange(hasPaths, true))
            arguments << paths;
    }
    QProcess process;
    process.setProgram(command.first());
    // A command without a placeholder for files gets the paths at its end.
    process.setArguments(hasPaths ? arguments : arguments + paths);
    process.setStandardInputFile(QProcess::nullDevice());
    // Otherwise, whoever reads our output would also wait for that program to end.
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    // Done for each process, since a token works for only one window.
    passActivationToken(process);
    return process.startDetached();
}
}

static bool isKindOfProgram(const QMimeType &kind)
{
    static const QStringList kinds{"application/x-desktop", "application/x-java-archive",
        "application/x-java-jnlp-file", "application/x-sharedlib", "application/x-pie-executable",
        // Wine runs these files.
        "application/x-ms-dos-executable", "application/vnd.microsoft.portable-executable",
        "application/x-msi", "application/x-ms-shortcut", "application/x-bat", "text/vbscript"};
    const auto isOne = [&](const QString &program) { return kind.inherits(program); };
    // Scripts are opened in a text editor.
    return std::ranges::any_of(kinds, isOne) || (isOne("application/x-executable") && !isOne("text/plain"));
}

bool isProgram(const QString &path)
{
    const QMimeDatabase kinds;
    // Either check is enough. The name reveals a launcher by its suffix, and the content reveals a
    // program that is named like a picture.
    return isKindOfProgram(kinds.mimeTypeForFile(path, QMimeDatabase::MatchExtension))
        || isKindOfProgram(kinds.mimeTypeForFile(path, QMimeDatabase::MatchContent));
}

static QList<Application> applicationsThatOpen(const std::function<bool(const QString &)> &isType)
{
    QList<Application> found;
    QSet<QString> seen; // the user's own entries come first and hide those of the system
    for (const QString &folder : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation)) {
        for (QDirIterator file(folder, {"*.desktop"}, QDir::Files, QDirIterator::Subdirectories);
             file.hasNext();) {
            // The path below the folder identifies an entry, so the same relative path in a later
            // folder counts as the same entry.
            const QString id = file.next().sliced(folder.size());
            const Entry entry = seen.contains(id) ? Entry() : readEntry(file.filePath());
            // Remembered before any check, so that a user's entry hides the system's even if it is
            // marked as hidden or opens nothing suitable.
            seen << id;
            if (!std::ranges::any_of(entry.value("MimeType").split(';', Qt::SkipEmptyParts), isType))
                continue;
            if (const std::optional<Application> application = applicationOf(entry))
                found << *application;
        }
    }
    return found;
}

QList<Application> applicationsFor(const QString &fileName)
{
    const QMimeType kind = QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension);
    // A program file can also be opened as something else: a launcher as text, a JAR as an archive.
    QList<Application> found = applicationsThatOpen([&](const QString &type) {
        return kind.inherits(type) && !isKindOfProgram(QMimeDatabase().mimeTypeForName(type));
    });
    std::sort(found.begin(), found.end(),
        [](const Application &a, const Application &b) { return a.name.localeAwareCompare(b.name) < 0; });
    return found;
}

QList<Application> applicationsForScheme(const QString &scheme)
{
    // Not sorted, so that applications from the user's own folder stay in front.
    return applicationsThatOpen([&](const QString &type) { return type == "x-scheme-handler/" + scheme; });
}

std::optional<Application> applicationAt(const QString &path)
{
    const QFileInfo file(path);
    if (file.suffix() == u"desktop")
        return applicationOf(readEntry(path));
    if (!file.isFile() || !file.isExecutable())
        return {};
    // With "%F", all paths go to a single process.
    return Application{file.fileName(), {}, {file.absoluteFilePath(), "%F"}};
}

QString applicationsFolder()
{
    // The user's own folder is first in this list, so the last one belongs to the system.
    return QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation).constLast();
}

bool launch(const Application &application, const QStringList &paths)
{
    const QStringList &command = application.command;
    if (command.isEmpty())
        return false;
    // "%f" and "%u" take one file each, so three paths mean three processes. Otherwise, one
    // process gets all paths.
    if (!command.contains("%f") && !command.contains("%u"))
        return start(application, paths);
    // Stops at the first path for which the program can't be started.
    return std::ranges::all_of(paths, [&](const QString &path) { return start(application, {path}); });
}

QByteArray entryLine(const char *key, const QString &value)
{
    QString line = value;
    // Backslashes must be doubled first. Otherwise, those added for line breaks and tabs would be
    // doubled as well.
    line.replace('\\', "\\\\").replace('\n', "\\n").replace('\r', "\\r").replace('\t', "\\t");
    // The parentheses matter: without them, the character would be added to the pointer instead of
    // the text.
    return key + ('=' + line.toUtf8());
}

QString entryCommand(const QStringList &command)
{
    static const QRegularExpression special(R"(([\\"`$]))");
    static const QRegularExpression plain(
        "^[-A-Za-z0-9_./:+,@]+$"); // some versions of xdg-open don't understand quotes
    QStringList arguments;
    for (const QString &argument : command) {
        // Placeholders stay unquoted so that they are still recognized. Other arguments are quoted
        // unless they are plain: "50% off" becomes "50%% off" inside quotes, and start() turns
        // "%%" back into "%". An empty argument isn't plain, so it is kept as a pair of quotes.
        arguments << (isPlaceholder(argument) || plain.match(argument).hasMatch()
                ? argument
                : '"' + QString(argument).replace(special, R"(\\1)").replace('%', "%%") + '"');
    }
    return arguments.join(' ');
}
}
