#pragma once

#include "catalog/items/captureitem.h"
#include "catalog/items/nametemplate.h"
#include "mediatools/renaming/filenumbers.h"

// New names for the files of one import, in the order in which they arrive.
class IngestNames {
public:
    IngestNames(const QString &nameTemplate, const QString &startNumber);

    QString nameFor(const VextalItemCapture &file, const QString &folderOnDevice);
    QString nextStartNumber() const; // for the next import

private:
    const NameTemplate m_template;
    const QString m_startNumber;
    FileNumbers m_numbers;
};
