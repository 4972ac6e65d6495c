#pragma once

#include <QString>
#include <deque>
#include <initializer_list>
#include <vector>

class TextFileParser;

// Reads a CSV file record by record. Empty fields count, also the first and the last; a quoted field may hold
// commas, doubled quotes and line ends. A quote that nothing closes is a character like any other. Blanks
// before a field are no part of it.
class CsvReader {
public:
    explicit CsvReader(TextFileParser &lines);

    bool next(); // false at the end

    qsizetype size() const { return qsizetype(m_fields.size()); }
    // Valid until next(); empty when the record has no such field.
    QStringView operator[](qsizetype field) const;
    // What was cut at commas although it is one text, with its blanks.
    QString joined(qsizetype first, qsizetype count) const;

    // In a record of titles: which field is one of these, whatever its case; -1 for none.
    qsizetype column(std::initializer_list<QStringView> titles) const;

private:
    struct Field {
        qsizetype blanks = 0, start = 0, end = 0;
    };

    QString nextLine();
    qsizetype readField(qsizetype at);
    qsizetype closingQuote(qsizetype at);
    void unquote(Field &field, qsizetype quote);

    TextFileParser &m_lines;
    std::deque<QString> m_linesAgain; // after a quote that nothing closed
    QString m_record;
    std::vector<Field> m_fields;
};
