#pragma once

#include <QString>

// Returns the markup of a web page in any encoding, up to its first 16 MiB.
QString webPageIn(const QString &path);
// Returns the markup of a web page from its first paragraph on; null if it has no body.
QString miGetContentOfHTML(const QString &path);

// Returns as much text as the limit allows. It begins at the first paragraph, because menus come before that.
// But if too little follows, it's the end of the page's text.
QString excerptOfWebPage(const QString &path, quint32 limit);

// Returns the text in the first 256 KiB. Never loads pictures, style sheets or anything else that the page
// refers to. With a `limit`, only that many characters are reliable.
QString extractTextFromHTML(const QString &html, quint32 limit = 0);
