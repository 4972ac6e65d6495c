#pragma once

#include <QList>
#include <QStringList>
#include <optional>

// The programs that the desktop has for opening files.
namespace platform {
struct Application {
    QString name;
    QString icon; // a name of the icon theme, or a path
    QStringList command; // the program and its arguments, with the desktop's placeholders for files
};

QList<Application> applicationsFor(
    const QString &fileName); // by the kind that its name tells; sorted by name. None that would run it
QList<Application> applicationsForScheme(const QString &scheme); // of links; people's own come first
std::optional<Application> applicationAt(const QString &path); // a desktop entry, or a program itself
QString applicationsFolder(); // where people would look for one
bool launch(const Application &application, const QStringList &paths); // it outlives this program

// Whether the file would run when it's opened, such as a launcher, an AppImage or a JAR. Its kind decides: on
// many disks, every file may be executed.
bool isProgram(const QString &path);

// For writing desktop entries: a line of one, whatever the value holds, and a value for "Exec". Placeholders
// such as "%u" are arguments of their own.
QByteArray entryLine(const char *key, const QString &value);
QString entryCommand(const QStringList &command);
}
