#pragma once

#include <QStringList>

// The names of copies and their sidecars.

QString lastNameOf(const QString &path);
// Returns paths; empty if people have turned off copying sidecars.
QStringList sidecarsToCopy(const QString &source);
bool mayBeSidecarToCopy(const QString &name, const QString &ownersName); // checks only the names
QString nameOfCopiedSidecar(const QString &sidecar, const QString &source, const QString &nameOfCopy);
// Returns a name such as "photo 1.jpg", with the first number that is free for the file and its sidecars.
// Shortens the name if there is no room for the number.
QString nameForKeepingBoth(const QString &source, const QString &folder);
