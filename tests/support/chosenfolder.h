#pragma once

#include "core/feedback/folderchooser.h"

#include <QStringList>

// Chooses this folder in every folder dialog. If `path` is null, cancels the dialog.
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
