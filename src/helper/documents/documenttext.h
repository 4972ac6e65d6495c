#pragma once

#include <QByteArray>
#include <QString>

struct tmMediaInfo;

// What is written in a word processing document, up to that many characters, as UTF-8. The file itself tells
// its format, since many a name is wrong.
QByteArray pmrThumbGetRTFContent(const QString &path, quint32 limit, tmMediaInfo *info);

// The same of a spreadsheet, a presentation, or a document of Pages.
QString officeDocumentText(const QString &path, quint32 limit);
