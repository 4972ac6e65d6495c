#pragma once

#include <QList>
#include <QStringList>
#include <optional>

// The programs that the desktop offers for opening files.
namespace platform {
struct Application {
    QString name;
    QString icon; // a name from the icon theme, or a path
    QStringList command; // the program and its arguments, including the placeholders for files
};

QList<Application> applicationsFor(
    // Based on the extension and sorted by name; without programs that would run the file.
    const QString &fileName);
// Programs for opening such links; the user's own come first.
QList<Application> applicationsForScheme(const QString &scheme);
// `path` can be a desktop entry or the program itself.
std::optional<Application> applicationAt(const QString &path);
QString applicationsFolder(); // where people would look for programs
// The program continues when this one quits.
bool launch(const Application &application, const QStringList &paths);

// Whether opening the file would run it, as with launchers, AppImages and JARs. This depends on the kind of
// file, not on its permissions, because on many disks every file is executable.
bool isProgram(const QString &path);

// For writing desktop entries: entryLine() returns a whole line and escapes the value, entryCommand() returns
// the value for "Exec". Pass placeholders such as "%u" as separate arguments.
QByteArray entryLine(const char *key, const QString &value);
QString entryCommand(const QStringList &command);
}
