#pragma once

#include <QString>

// What a web page says from its first paragraph on, still as markup; null when it has no body.
QString miGetContentOfHTML(const QString &path);

// The words of its first 256 KiB. No picture, style sheet or anything else that it names is loaded.
QString extractTextFromHTML(const QString &html);
