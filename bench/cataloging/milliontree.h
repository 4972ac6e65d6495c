#pragma once

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <random>

// A tree with a million files. It is created once, in the folder given on the command line or in "million" in
// the temporary folder, and is kept.
namespace MillionTree {
constexpr int folders = 10'000, filesInEach = 100, files = folders * filesInEach;

inline void make(const QString &tree)
{
    const char *const suffixes[] = {"dat", "log", "txt", "cpp", "html"};
    std::mt19937 random(1);
    for (int folder = 0; folder < folders; ++folder) {
        const QString path = tree
            + QString::asprintf(
                "/Department %02d/Project %02d/Folder %02d", folder / 500, folder / 20 % 25, folder % 20);
        QDir().mkpath(path);
        for (int number = 0; number < filesInEach; ++number) {
            QFile file(path
                + QString::asprintf(
                    "/Document %06d-%02d.%s", int(random() % 1'000'000), number, suffixes[number % 5]));
            // Takes no disk space.
            if (file.open(QFile::WriteOnly) && file.resize(qint64(random() % 5'000'000)))
                file.setFileTime(
                    QDateTime::fromSecsSinceEpoch(1'300'000'000 + qint64(random() % 400'000'000)),
                    QFile::FileModificationTime);
        }
    }
}

inline QString path()
{
    const QString tree =
        QDir(QCoreApplication::arguments().value(1, QDir::temp().filePath("million"))).absolutePath();
    if (!QDir(tree).exists()) {
        const QString unfinished = tree + ".part";
        make(unfinished);
        QDir().rename(unfinished, tree);
    }
    return tree;
}
}
