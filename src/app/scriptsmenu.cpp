/*
 * Fills a menu with the scripts and subfolders of one folder and runs a chosen script as a process
 * of its own. The constructor puts the bundled scripts into that folder once; from then on each
 * opening clears the menu and reads the folder again, and submenus do the same through
 * addEntries(). A chosen entry goes to runScript(), and reportEnd() shows an alert if the process
 * failed.
 */
#include "app/scriptsmenu.h"

#include "app/app.texts.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "core/text/stringutils.h"
#include "platform/desktop/desktop.h"

#include <QApplication>
#include <QDir>
#include <QProcess>

static bool isAppleScript(const QFileInfo &entry)
{
    const QString suffix = entry.suffix().toLower();
    return entry.isDir() ? suffix == "scptd" : suffix == "scpt" || suffix == "applescript";
}

// QMenu::clear() removes the actions but not the submenus, which are children of the menu and
// would pile up each time it opens.
static void clearWithSubmenus(QMenu *menu)
{
    qDeleteAll(menu->findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
    menu->clear();
}

VXAppleScriptMenu::VXAppleScriptMenu(QWidget *parent)
    : QMenu(Text::ScriptsMenu(), parent)
{
    setupDefaultScripts();
    connect(this, &QMenu::aboutToShow, [this] {
        clearWithSubmenus(this);
        const QString folder = scriptsFolderPath();
        if (folder.isNull())
            return;
        addAction(Text::MenuOpenScriptsFolder(), [folder] { platform::openWithDesktop(folder); });
        addEntries(this, folder);
    });
}

QString VXAppleScriptMenu::scriptsFolderPath()
{
    const QString data = tavLogAppSupportFolderPath();
    const QString folder = data + "/Scripts";
    // mkpath() also succeeds if the folder exists. Testing data first matters: with a null path,
    // folder would be "/Scripts" at the root of the disk.
    if (!data.isNull() && QDir().mkpath(folder))
        return folder;
    TavLog("error creating Scripts directory " + folder);
    return {};
}

// Installs them only once, so that what people change or delete later stays that way. If the settings are
// lost, the scripts may be there already.
void VXAppleScriptMenu::setupDefaultScripts()
{
    static const Pref<int> installed{"InstalledDefaultAppleScripts"};
    if (installed.get() > 0)
        return;
    const QString folder = scriptsFolderPath();
    if (folder.isNull())
        return;
    for (const QFileInfo &script : QDir(":/scripts").entryInfoList()) {
        QFile source(script.filePath());
        const QString path = folder + '/' + script.fileName();
        if (feFileExists(path))
            continue;
        // The copy needs the execute permission, since addEntries() leaves out programs without
        // it. The first step that fails skips the rest for this script, and the loop goes on with
        // the next one.
        if (!source.open(QFile::ReadOnly) || feSaveFile(path, source.readAll()) != 0
            || !QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner))
            TavLog("setupDefaultAppleScripts: " + path);
    }
    installed.set(1);
}

void VXAppleScriptMenu::addEntries(QMenu *menu, const QString &folder)
{
    QFileInfoList entries = QDir(folder).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot);
    // Drops plain files such as a read-me text. AppleScripts stay even if they aren't executable,
    // so that runScript() can tell people why they don't run.
    entries.removeIf([](const QFileInfo &entry) {
        return !entry.isDir() && !entry.isExecutable() && !isAppleScript(entry);
    });
    std::ranges::sort(entries, [](const QFileInfo &a, const QFileInfo &b) {
        return compareNaturalOrder(a.completeBaseName(), b.completeBaseName()) < 0;
    });
    if (!entries.isEmpty() && !menu->isEmpty())
        menu->addSeparator();
    for (const QFileInfo &entry : entries) {
        // Qt takes a single & as the mark of a shortcut letter, so "R&D" must be passed as "R&&D".
        const QString title = entry.completeBaseName().replace("&", "&&");
        const QString path = entry.absoluteFilePath();
        if (!entry.isDir() || isAppleScript(entry)) {
            menu->addAction(title, [this, path] { runScript(path); });
            continue;
        }
        QMenu *submenu = menu->addMenu(title);
        // Reading a subfolder only when its menu opens also keeps a link to a parent folder from
        // recursing without end.
        connect(submenu, &QMenu::aboutToShow, [=, this] {
            clearWithSubmenus(submenu);
            addEntries(submenu, path);
        });
    }
}

static void reportNotCompiled(const QString &path, const QString &error)
{
    TavLog(formatText("AppleScript at \n\n%@\n\n cannot be compiled, sorry. Error;|n%@", {path, error}));
    displayMessage(Text::ScriptNotCompiled(path, error));
}

// Windows ends lines with a carriage return, which Linux takes as part of the interpreter's name.
static bool hasWindowsLineEndings(const QString &path)
{
    constexpr qint64 longestLine = 1000;
    QFile script(path);
    return script.open(QFile::ReadOnly) && script.readLine(longestLine).endsWith("\r\n");
}

static void reportEnd(QProcess &script)
{
    // An exit code keeps only its low eight bits, so a script that ends with -128 arrives here as
    // 256 - 128 = 128.
    constexpr int cancelled = quint8(-128);
    constexpr qsizetype longestMessage = 1000;
    // If the program never started, exitStatus() is still NormalExit and exitCode() still 0, which
    // would pass for success.
    const bool exited =
        script.exitStatus() == QProcess::NormalExit && script.error() != QProcess::FailedToStart;
    if (exited && (script.exitCode() == 0 || script.exitCode() == cancelled))
        return;
    QString error = QString(script.readAllStandardError()).trimmed().right(longestMessage);
    if (hasWindowsLineEndings(script.program()))
        error = (Text::ScriptHasWindowsLineEndings() + "\n\n" + error).trimmed();
    else if (error.isEmpty())
        error = exited                                  ? Text::ScriptEndedWithCode(script.exitCode())
            : script.error() == QProcess::FailedToStart ? Text::ScriptDidNotStart()
                                                        : script.errorString();
    TavLog(formatText("Error %@ running script %@", {error, script.program()}));
    displayMessage(Text::ScriptFailed(error, script.program()));
}

void VXAppleScriptMenu::runScript(const QString &path)
{
    if (isAppleScript(QFileInfo(path))) {
        reportNotCompiled(path, Text::NoAppleScript());
        return;
    }
    // Deleting a QProcess ends the script, so it must not belong to a window that people can close.
    auto *script = new QProcess(qApp);
    // Input from the null device ends at once, so a script that reads it doesn't wait forever.
    // Error output stays connected, because reportEnd() reads it.
    script->setStandardInputFile(QProcess::nullDevice());
    script->setStandardOutputFile(QProcess::nullDevice());
    script->setWorkingDirectory(QFileInfo(path).path());
    // Queued, so that all output of the process has arrived before an alert opens.
    const auto changed = [script](QProcess::ProcessState state) {
        if (state != QProcess::NotRunning)
            return;
        reportEnd(*script);
        script->deleteLater();
    };
    // Uses stateChanged() because finished() isn't emitted for a program that fails to start.
    connect(script, &QProcess::stateChanged, script, changed, Qt::QueuedConnection);
    script->start(path, {});
}
