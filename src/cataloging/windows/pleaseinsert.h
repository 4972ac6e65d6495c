#pragma once

#include <QDialog>

// Asks for the volume of a catalogue, with all that helps to find it on a shelf, and closes by itself when it
// is mounted. People can make room in a drive, or say which of the mounted volumes it is.
class VXPleaseInsert : public QDialog {
public:
    explicit VXPleaseInsert(quint32 catalog, QWidget *parent = nullptr);

    QString pleaseInsert(); // its mount path; null also when the catalogue was reconnected

private:
    QLayout *facts() const;
    void checkForVolume();
    void useVolume(const QString &path);

    const quint32 m_catalog;
    QString m_mountPath;
};
