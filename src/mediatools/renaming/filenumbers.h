#pragma once

#include <QHash>

// Numbers for renaming many files, starting at 0. Files in the same folder that differ only in their
// extension, such as a raw photo and its JPEG, get the same number.
class FileNumbers {
public:
    quint32 ofFile(const QString &folder, const QString &name);
    quint32 ofFolder() { return m_next++; }
    quint32 next() const { return m_next; }

private:
    QHash<QString, quint32> m_known; // by folder and name
    quint32 m_next = 0;
};
