#pragma once

#include <QDir>
#include <QFile>
#include <QSaveFile>
#include <QTemporaryDir>

// While this object exists, the program sees the volumes that a test writes, in the JSON format of
// platform/mounts/volumetable.h. DIR stands for the folder with their contents.
class VolumeTable {
public:
    VolumeTable() { qputenv("TAVROLIND_VOLUMES", QFile::encodeName(path("volumes.json"))); }
    ~VolumeTable() { qunsetenv("TAVROLIND_VOLUMES"); }
    VolumeTable(const VolumeTable &) = delete;

    QString path(const QString &inside) const { return m_folder.filePath(inside); }
    void makeFolder(const QString &inside) const { QDir(m_folder.path()).mkpath(inside); }
    bool write(QByteArray table) const
    {
        QSaveFile file(path("volumes.json"));
        return file.open(QFile::WriteOnly) && file.write(table.replace("DIR", m_folder.path().toUtf8())) >= 0
            && file.commit();
    }

private:
    QTemporaryDir m_folder{QDir(QDir::tempPath()).canonicalPath() + "/volumes"};
};
