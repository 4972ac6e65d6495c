#pragma once

#include <QHash>

// Numbers for the new names of many files, from 0. Files of a folder that share their name but for the
// extension, such as a raw photo and its JPEG, get the same one.
class FileNumbers {
public:
    quint32 ofFile(const QString &folder, const QString &name);
    quint32 ofFolder() { return m_next++; }
    quint32 next() const { return m_next; }

private:
    QHash<QString, quint32> m_known; // by folder and name
    quint32 m_next = 0;
};
