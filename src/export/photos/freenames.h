#pragma once

#include <QSet>
#include <QString>

// Finds names in a folder that no existing file has and that weren't handed out before.
class FreeNames {
public:
    explicit FreeNames(QString folder);
    QString take(const QString &base, const QString &extension); // returns the full path

private:
    const QString m_folder;
    QSet<QString> m_taken;
};
