#pragma once

#include "core/base/log.h"
#include "typing/editeditems.h"

#include <QDir>

// As if the program had ended and started again: what it left is now that of an earlier run.
inline void startAgain()
{
    QDir data(tavLogAppSupportFolderPath());
    for (const QString &file : data.entryList({"Unsaved Edits *"}))
        data.rename(file, file + " earlier");
    EditedItems::writeAfterCrash();
}
