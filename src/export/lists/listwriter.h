#pragma once

#include "core/base/results.h"

#include <QByteArray>
#include <QStringEncoder>
#include <functional>

// Writes the text of a list to a file as UTF-8, in large blocks so that memory use stays constant. After a
// failed write, it writes nothing more and error() returns the reason.
class ListWriter {
public:
    explicit ListWriter(int file);

    void write(QStringView text);
    // Writes a field of a tab-separated row, without tabs and line breaks.
    void writeField(QStringView value);
    int finish(); // returns the first error
    int error() const { return m_error; }

private:
    void writeInOneRow(QStringView value);
    void flush();

    const int m_file;
    quint64 m_offset = 0;
    QByteArray m_buffer;
    qsizetype m_filled = 0;
    QStringEncoder m_encoder{QStringEncoder::Utf8, QStringEncoder::Flag::Stateless};
    Result m_error;
};

// Writes `<element>value</element>` on a line of its own, or nothing if the value is null.
void expWriteXMLTag(ListWriter &writer, QLatin1StringView element, const QString &value);
QString xmlEscaped(const QString &value); // also for attributes; forbidden characters become spaces

// Writes the list and returns the first error, or Result::Cancelled to discard the file.
using ListWork = std::function<int(ListWriter &writer)>;
// Writes a list with `work`. An existing file is replaced only after the new list is complete.
Result writeList(const QString &path, const ListWork &work);
