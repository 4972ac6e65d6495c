/*
 * Collects the text of a list as UTF-8 in a buffer and writes it to the file block by block, at an
 * offset it tracks itself. Fields for text rows and elements for XML both end up in write(). The
 * first error is kept, and finish() must come last because it writes what is still in the buffer.
 */
#include "export/lists/listwriter.h"

#include "core/files/fileengine.h"
#include "core/formats/elementtext.h"

static constexpr qsizetype writerBufferSize = 4'194'304;

ListWriter::ListWriter(int file)
    : m_file(file)
    , m_buffer(writerBufferSize, Qt::Uninitialized)
{
}

void ListWriter::write(QStringView text)
{
    // An upper bound for the encoded size, so the encoder can write straight into the buffer
    // without checks.
    const qsizetype mostBytes = m_encoder.requiredSpace(text.size());
    if (mostBytes > m_buffer.size() - m_filled)
        flush();
    // Reached only with an empty buffer, as such a text has also caused the flush above. The
    // larger buffer is kept for later texts.
    if (mostBytes > m_buffer.size())
        m_buffer.resize(mostBytes);
    char *end = m_encoder.appendToBuffer(m_buffer.data() + m_filled, text);
    m_filled = end - m_buffer.constData();
}

static bool isLineBreak(QChar c)
{
    return c == '\r' || c == '\n' || c == QChar::LineSeparator || c == QChar::ParagraphSeparator;
}

// Spreadsheets take everything between a quotation mark at the beginning of a field and the next one as a
// single field, even if it spans several rows. If the whole field is quoted, they read it as it is.
void ListWriter::writeField(QStringView value)
{
    // For example, the value "A" b with its quotation marks is written as """A"" b". A quotation
    // mark further inside a field does no harm and stays as it is.
    if (!value.startsWith('"'))
        return writeInOneRow(value);
    write(u"\"");
    writeInOneRow(value.toString().replace('"', "\"\""));
    write(u"\"");
}

void ListWriter::writeInOneRow(QStringView value)
{
    const auto breaksRow = [](QChar c) { return c == '\t' || isLineBreak(c); };
    for (auto end = std::ranges::find_if(value, breaksRow); end != value.end();
         end = std::ranges::find_if(value, breaksRow)) {
        const qsizetype place = end - value.begin();
        write(value.first(place));
        write(*end == '\t' ? u" " : u", ");
        // Skips a CR LF pair as one break, so the two lines "a" and "b" become "a, b" and not "a,
        // , b".
        value = value.sliced(place + (value.sliced(place).startsWith(u"\r\n") ? 2 : 1));
    }
    write(value);
}

void ListWriter::flush()
{
    // After an error the buffer is still emptied, so that callers can go on writing without it
    // growing.
    if (!m_error)
        m_error = feWriteToFile(m_file, m_offset, quint64(m_filled), m_buffer.constData());
    m_offset += quint64(m_filled);
    m_filled = 0;
}

int ListWriter::finish()
{
    flush();
    return m_error;
}

void expWriteXMLTag(ListWriter &writer, QLatin1StringView element, const QString &value)
{
    // A value that is empty but not null still gets its element, with nothing inside.
    if (value.isNull())
        return;
    const QString name = element;
    writer.write(u"<");
    writer.write(name);
    writer.write(u">");
    writer.write(xmlEscaped(value));
    writer.write(u"</");
    writer.write(name);
    writer.write(u">\n");
}

// Returns a null text if the character can stay as it is.
static QStringView xmlEntity(QChar c)
{
    switch (c.unicode()) {
    case '&':
        return u"&amp;";
    case '"':
        return u"&quot;";
    case '\'':
        return u"&#x27;";
    case '>':
        return u"&gt;";
    case '<':
        return u"&lt;";
    default:
        return isAllowedInXml(c) ? QStringView() : QStringView(u" ");
    }
}

QString xmlEscaped(const QString &value)
{
    const auto needsEntity = [](QChar c) { return !xmlEntity(c).isNull(); };
    // Most values need no change, so they are returned without building a new string.
    if (std::ranges::none_of(value, needsEntity))
        return value;
    QString escaped;
    for (const QChar c : value) {
        if (const QStringView entity = xmlEntity(c); entity.isNull())
            escaped += c;
        else
            escaped += entity;
    }
    return escaped;
}

Result writeList(const QString &path, const ListWork &work)
{
    return feSaveFile(path, [&work](int file) {
        // The writer lives only as long as this call. If the work fails, the rest of the buffer
        // isn't written, because the file is going to be discarded anyway.
        ListWriter writer(file);
        const int error = work(writer);
        return error ? error : writer.finish();
    });
}
