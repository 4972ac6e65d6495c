#pragma once

#include "core/feedback/folderchooser.h"

#include <QStringList>

// People who choose this folder whenever they are asked; null: they cancel.
struct ChosenFolder : FolderChooser {
    explicit ChosenFolder(const QString &path)
        : path(path)
    {
    }
    QString chooseFolder(const QString &message, const QString &, const QString &start) override
    {
        messages << message;
        starts << start;
        return path;
    }

    QString path;
    QStringList messages, starts;
};
