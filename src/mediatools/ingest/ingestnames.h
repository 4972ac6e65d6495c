#pragma once

#include "catalog/items/captureitem.h"
#include "catalog/items/nametemplate.h"

// New names for the files of one batch, as they arrive. Files of a folder that share their name but for the
// extension, such as a raw photo and its JPEG, get the same number.
class IngestNames {
public:
    IngestNames(const QString &nameTemplate, const QString &startNumber);

    QString nameFor(const VextalItemCapture &file, const QString &folderOnDevice);
    QString nextStartNumber() const; // with which the next batch goes on

private:
    const NameTemplate m_template;
    const QString m_startNumber;
    QHash<QString, quint32> m_numbers; // by folder and name, from 0
};
