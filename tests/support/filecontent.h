/*
 * Reads and writes whole files; writeFile() replaces earlier content, and its failed assertion
 * leaves only that function, not the calling test.
 */
#pragma once

#include <QFile>
#include <gtest/gtest.h>

inline QByteArray contentOf(const QString &path) // null if it can't be read
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

inline void writeFile(const QString &path, const QByteArray &content)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size()) << qPrintable(path);
}
