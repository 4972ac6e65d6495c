#pragma once

#include <QStringList>

// What copies and their sidecars are called.

QString lastNameOf(const QString &path);
QStringList sidecarsToCopy(const QString &source); // their paths; none while people have switched that off
bool mayBeSidecarToCopy(const QString &name, const QString &ownersName); // by the names alone
QString nameOfCopiedSidecar(const QString &sidecar, const QString &source, const QString &nameOfCopy);
// "photo 1.jpg", with the first number that is free in the folder for the sidecars too. A name that has no
// room for the number loses the end of its stem.
QString nameForKeepingBoth(const QString &source, const QString &folder);
