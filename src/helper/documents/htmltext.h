#pragma once

#include <QString>

// The markup of a web page, whatever its encoding; nothing behind its first 16 MiB.
QString webPageIn(const QString &path);
// What a web page says from its first paragraph on, still as markup; null when it has no body.
QString miGetContentOfHTML(const QString &path);

// The words of its first 256 KiB. No picture, style sheet or anything else that it names is loaded.
// With a `limit`, only that many characters are sure to be right.
QString extractTextFromHTML(const QString &html, quint32 limit = 0);
