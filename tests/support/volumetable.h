#pragma once

#include <QDir>
#include <QFile>
#include <QSaveFile>
#include <QTemporaryDir>

// While it lives, the volumes are those that a test writes: the JSON of platform/volumetable.h, in which
// DIR stands for the folder where their contents lie.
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
