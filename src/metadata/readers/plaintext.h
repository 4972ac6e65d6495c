#pragma once

#include <QString>
#include <optional>

// Returns the text in the first `bytes` bytes of a file, without a character that is cut off at the end. The
// encoding is that of a byte order mark, or else guessed. Empty if the file cannot be opened.
std::optional<QString> plainTextOf(const QString &path, quint32 bytes);

QByteArray firstBytesOf(const QString &path, quint32 count); // null if the file cannot be opened
QString decodedPlainText(QByteArrayView bytes, bool isCut);
