#pragma once

#include "core/base/bytes.h"

#include <QProcess>
#include <gtest/gtest.h>

// Creates a video or song with ffmpeg. `arguments` are separated by spaces, except within quotes, and don't
// include the path.
inline QString madeByFfmpeg(const QString &path, const QString &arguments)
{
    const QStringList all = QProcess::splitCommand("-nostdin -v error -y " + arguments) << path;
    EXPECT_EQ(QProcess::execute("ffmpeg", all), 0) << qPrintable(all.join(' '));
    return path;
}

inline QByteArray atomOf(const QByteArray &type, const QByteArray &content = {})
{
    return ByteWriter(ByteReader::BigEndian).u32(quint32(content.size()) + 8).result() + type + content;
}

// An item of an 'ilst' atom. Kind 1 is text.
inline QByteArray itemAtomOf(const QByteArray &type, const QByteArray &value, quint32 kind = 1)
{
    return atomOf(type, atomOf("data", ByteWriter(ByteReader::BigEndian).u32(kind).u32(0).result() + value));
}
