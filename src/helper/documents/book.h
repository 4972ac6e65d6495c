#pragma once

#include "metadata/client/helperprotocol.h"

class zipFile;

// Electronic books (EPUB).
QByteArray bookCover(zipFile &book); // the picture as it is stored; empty when it has none
QString bookText(const QString &path); // title, author and the like, not its chapters
std::optional<cgSimpleResult> bookRecords(const QString &path); // these two and its date; empty for no book
