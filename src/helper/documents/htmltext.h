#pragma once

#include <QString>

// Returns the markup of a web page in any encoding, up to its first 16 MiB.
QString webPageIn(const QString &path);
// Returns the markup of a web page from its first paragraph on; null if it has no body.
QString miGetContentOfHTML(const QString &path);

// Returns the text in the first 256 KiB. Never loads pictures, style sheets or anything else that the page
// refers to. With a `limit`, only that many characters are reliable.
QString extractTextFromHTML(const QString &html, quint32 limit = 0);
