#pragma once

#include "metadata/client/helperprotocol.h"

class zipFile;

// These functions read e-books (EPUB).
QByteArray bookCover(zipFile &book); // the original picture file; empty if there is none
QString bookText(const QString &path); // title, author and the like, but no chapters
// Cover, text and date; empty if the file isn't an e-book.
std::optional<cgSimpleResult> bookRecords(const QString &path);
