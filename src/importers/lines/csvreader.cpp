#include "importers/lines/csvreader.h"

#include "core/formats/textfileparser.h"

// If a quote isn't closed within so many characters, it is an ordinary character.
static constexpr qsizetype longestRecord = 16 << 20;
// Further fields are ignored. Otherwise, a line with nothing but commas could use up all memory.
static constexpr qsizetype mostFields = 10'000;

CsvReader::CsvReader(TextFileParser &lines)
    : m_lines(lines)
{
}

bool CsvReader::next()
{
    m_fields.clear();
    m_record = nextLine();
    if (m_record.isNull())
        return false;
    for (qsizetype at = 0; at <= m_record.size() && size() < mostFields;)
        at = readField(at);
    return true;
}

QString CsvReader::nextLine()
{
    if (m_linesAgain.empty())
        return m_lines.readLine();
    const QString line = m_linesAgain.front();
    m_linesAgain.pop_front();
    return line;
}

// Returns where the next field begins. After the last field, that is past the end.
qsizetype CsvReader::readField(qsizetype at)
{
    Field field{at, at, at};
    while (field.start < m_record.size() && m_record.at(field.start) == ' ')
        ++field.start;
    const bool isQuoted = field.start < m_record.size() && m_record.at(field.start) == '"';
    const qsizetype quote = isQuoted ? closingQuote(field.start + 1) : -1;
    const qsizetype comma = m_record.indexOf(',', quote < 0 ? field.start : quote);
    field.end = comma < 0 ? m_record.size() : comma;
    const qsizetype next = field.end + 1;
    if (quote >= 0)
        unquote(field, quote);
    m_fields.push_back(field);
    return next;
}

// Appends the following lines until the quote is closed. Returns -1 if it never is.
qsizetype CsvReader::closingQuote(qsizetype at)
{
    const qsizetype lineEnd = m_record.size();
    std::deque<QString> lines;
    while (true) {
        const qsizetype quote = m_record.indexOf('"', at);
        const bool isDoubled = quote >= 0 && quote + 1 < m_record.size() && m_record.at(quote + 1) == '"';
        if (quote >= 0 && !isDoubled)
            return quote;
        if (isDoubled) {
            at = quote + 2;
            continue;
        }
        at = m_record.size();
        const QString line = at < longestRecord ? nextLine() : QString();
        if (line.isNull())
            break;
        m_record.append('\n').append(line);
        lines.push_back(line);
    }
    m_record.truncate(lineEnd);
    m_linesAgain.insert(m_linesAgain.begin(), lines.begin(), lines.end());
    return -1;
}

// Removes quotes in place. Any text after the closing quote belongs to the field.
void CsvReader::unquote(Field &field, qsizetype quote)
{
    QChar *const text = m_record.data();
    const QStringView behind = QStringView(text + quote + 1, text + field.end).trimmed();
    qsizetype written = ++field.start;
    for (qsizetype i = field.start; i < quote; ++i) {
        text[written++] = text[i];
        if (text[i] == '"')
            ++i;
    }
    for (const QChar c : behind)
        text[written++] = c;
    field.end = written;
    field.blanks = field.start;
}

QStringView CsvReader::operator[](qsizetype field) const
{
    if (field < 0 || field >= size())
        return {};
    const auto &[blanks, start, end] = m_fields[size_t(field)];
    return QStringView(m_record).sliced(start, end - start);
}

QString CsvReader::joined(qsizetype first, qsizetype count) const
{
    QString text = (*this)[first].toString();
    for (qsizetype i = first + 1; i < qMin(first + count, size()); ++i) {
        const auto &[blanks, start, end] = m_fields[size_t(i)];
        text.append(',').append(QStringView(m_record).sliced(blanks, end - blanks));
    }
    return text;
}

qsizetype CsvReader::column(std::initializer_list<QStringView> titles) const
{
    for (qsizetype i = 0; i < size(); ++i) {
        const QStringView here = (*this)[i].trimmed();
        if (std::any_of(titles.begin(), titles.end(),
                [here](QStringView title) { return title.compare(here, Qt::CaseInsensitive) == 0; }))
            return i;
    }
    return -1;
}
