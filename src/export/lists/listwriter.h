#pragma once

#include "core/base/results.h"

#include <QByteArray>
#include <QStringEncoder>
#include <functional>

// The text of a list on its way into a file, in UTF-8. It goes there in large pieces, so memory does not
// grow with it. After a failed write nothing more is written, and error() tells.
class ListWriter {
public:
    explicit ListWriter(int file);

    void write(QStringView text);
    void writeField(QStringView value); // of a row: without tabs and line breaks, which would end it
    int finish(); // the first error
    int error() const { return m_error; }

private:
    void flush();

    const int m_file;
    quint64 m_offset = 0;
    QByteArray m_buffer;
    qsizetype m_filled = 0;
    QStringEncoder m_encoder{QStringEncoder::Utf8, QStringEncoder::Flag::Stateless};
    Result m_error;
};

// `<element>value</element>` in a line of its own; nothing for a null value.
void expWriteXMLTag(ListWriter &writer, QLatin1StringView element, const QString &value);
QString xmlEscaped(const QString &value); // also for attributes; what no XML may hold becomes a blank

// What writes a list answers the first error, or Result::Cancelled to leave no file.
using ListWork = std::function<int(ListWriter &writer)>;
// Replaces a file when the list is whole.
Result writeList(const QString &path, const ListWork &work);
