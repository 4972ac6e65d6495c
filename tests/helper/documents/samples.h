#pragma once

#include <QByteArrayList>
#include <QMap>
#include <QString>
#include <QTemporaryDir>

// Small documents made in code. Pages with a picture are red in the lower left quarter and white elsewhere.

struct PdfPage {
    QByteArray mediaBox = "0 0 600 800";
    QByteArray entries; // more entries of the page, such as "/Rotate 90"
    QByteArray info; // of the document, such as "/Title (T)"
    QByteArray content = "1 0 0 rg 0 0 300 400 re f 0 g BT /F 24 Tf 50 700 Td (Some words.) Tj ET";
    QByteArray drawings; // the page's XObjects, such as "/X 7 0 R"
    QByteArrayList more; // more objects, starting with number 7
};
QByteArray pdfWith(const PdfPage &page);
QByteArray epsWith(
    const QByteArray &program = "1 0 0 setrgbcolor 100 200 150 50 rectfill"); // 300 x 100 points
QByteArray oldWordDocument(const QByteArray &text); // in the old binary format, in Windows-1252
QByteArray oldWorkbook(const QByteArray &cell); // also in the old binary format

class SampleFolder {
public:
    QString save(const QString &name, const QByteArray &content) const; // the path
    QString archive(const QString &name, const QMap<QString, QByteArray> &members) const;
    QString path(const QString &name) const { return m_folder.filePath(name); }

private:
    QTemporaryDir m_folder;
};
