#pragma once

#include <QSet>
#include <QString>

// Names in one folder that neither a file there has, nor another one that is still being made.
class FreeNames {
public:
    explicit FreeNames(QString folder);
    QString take(const QString &base, const QString &extension); // answers the path

private:
    const QString m_folder;
    QSet<QString> m_taken;
};
