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
    const QString &fileName); // by the kind that its name tells; sorted by name
std::optional<Application> applicationAt(const QString &path); // a desktop entry, or a program itself
QString applicationsFolder(); // where people would look for one
bool launch(const Application &application, const QStringList &paths); // it outlives this program
}
