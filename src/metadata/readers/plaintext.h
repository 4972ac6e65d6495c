#pragma once

#include <QString>
#include <optional>

// Returns the text in the first `bytes` bytes of a file, without a character that is cut off at the end. The
// file is read as UTF-16 if it has a byte order mark, else as UTF-8, else as Windows-1252. Empty if the file
// cannot be opened.
std::optional<QString> plainTextOf(const QString &path, quint32 bytes);

QByteArray firstBytesOf(const QString &path, quint32 count); // null if the file cannot be opened
QString decodedPlainText(QByteArrayView bytes, bool isCut);
