#pragma once

#include <QString>

QString PMRStringReadFromFile(const QString &path);
int PMRStringWriteToFile(const QString &s, const QString &path);
