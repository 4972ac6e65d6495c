/*
 * Loads the sources below src/ into memory, so that a test can look up one file by path or go
 * through them in sorted order.
 */
#pragma once

#include "support/sourcefolder.h"

#include <QDirIterator>
#include <QFile>
#include <QMap>
#include <gtest/gtest.h>

// The text of every source file, by its path below src/.
inline QMap<QString, QString> sourceTexts()
{
    const QString root = sourceFolder() + "/src";
    QMap<QString, QString> texts;
    QDirIterator walk(root, {"*.h", "*.cpp", "CMakeLists.txt"}, QDir::Files, QDirIterator::Subdirectories);
    while (walk.hasNext()) {
        QFile file(walk.next());
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        // The 1 drops the slash: /x/src/core/a.h becomes core/a.h.
        texts.insert(file.fileName().mid(root.size() + 1), file.readAll());
    }
    return texts;
}
