#pragma once

#include <QDialog>

// Asks people to insert the volume of a catalog, and shows what helps to find it on a shelf. Closes
// automatically when the volume is mounted. People can eject a disc to make room, or choose one of the
// mounted volumes.
class VXPleaseInsert : public QDialog {
public:
    explicit VXPleaseInsert(quint32 catalog, QWidget *parent = nullptr);

    QString pleaseInsert(); // returns its mount path; null also if the catalog was reconnected

private:
    QLayout *facts() const;
    void checkForVolume();
    void useVolume(const QString &path);

    const quint32 m_catalog;
    QString m_mountPath;
};
