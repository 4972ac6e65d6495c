#pragma once

#include <QString>
#include <optional>

// The text in the first bytes of a file, up to its last whole character: UTF-16 by its mark, else UTF-8,
// else Windows-1252. Empty when the file cannot be opened.
std::optional<QString> plainTextOf(const QString &path, quint32 bytes);

QByteArray firstBytesOf(const QString &path, quint32 count); // null when the file cannot be opened
QString decodedPlainText(QByteArrayView bytes, bool isCut);
