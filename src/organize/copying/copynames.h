#pragma once

#include <QStringList>

// What copies and their sidecars are called.

QString lastNameOf(const QString &path);
QStringList sidecarsToCopy(const QString &source); // their paths; none while people have switched that off
QString nameOfCopiedSidecar(const QString &sidecar, const QString &source, const QString &nameOfCopy);
// "photo 1.jpg", with the first number that is free in the folder for the sidecars too.
QString nameForKeepingBoth(const QString &source, const QString &folder);
