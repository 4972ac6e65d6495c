#pragma once

#include <QByteArrayList>
#include <QMap>
#include <QString>
#include <QTemporaryDir>

// Small documents, made in code. A picture's page is red in its lower left quarter and white elsewhere.

struct PdfPage {
    QByteArray mediaBox = "0 0 600 800";
    QByteArray entries; // further ones of the page, such as "/Rotate 90"
    QByteArray info; // of the document, such as "/Title (T)"
    QByteArray content = "1 0 0 rg 0 0 300 400 re f 0 g BT /F 24 Tf 50 700 Td (Some words.) Tj ET";
    QByteArray drawings; // XObjects of the page, such as "/X 7 0 R"
    QByteArrayList more; // objects from number 7 on
};
QByteArray pdfWith(const PdfPage &page);
QByteArray epsWith(
    const QByteArray &program = "1 0 0 setrgbcolor 100 200 150 50 rectfill"); // 300 x 100 points
QByteArray oldWordDocument(const QByteArray &text); // binary, in Windows-1252
QByteArray oldWorkbook(const QByteArray &cell); // binary too

class SampleFolder {
public:
    QString save(const QString &name, const QByteArray &content) const; // the path
    QString archive(const QString &name, const QMap<QString, QByteArray> &members) const;
    QString path(const QString &name) const { return m_folder.filePath(name); }

private:
    QTemporaryDir m_folder;
};
