#pragma once

#include "core/text/common.texts.h"

class QWidget;

struct FileToSave {
    QString title, folder;
    QString name; // what the dialog suggests, without the suffix
    QString suffix; // added if people leave it out
    QString kind = {}; // what the dialog calls files with this suffix, if anything
    QString button = Text::Save();
};

// The one way to ask where to save a file, with the desktop's own dialog. People have agreed to replace
// whatever has this path. Returns null if they cancel.
QString askWhereToSave(QWidget *parent, const FileToSave &file);
