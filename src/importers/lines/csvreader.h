#pragma once

#include <QString>
#include <deque>
#include <initializer_list>
#include <vector>

class TextFileParser;

// Reads a CSV file record by record. Empty fields count, even at the beginning and the end. A quoted field
// may contain commas, doubled quotes and line breaks. A quote that is never closed is an ordinary character.
// Spaces before a field are ignored.
class CsvReader {
public:
    explicit CsvReader(TextFileParser &lines);

    bool next(); // false at the end

    qsizetype size() const { return qsizetype(m_fields.size()); }
    // Valid until next(). Empty if the record has no such field.
    QStringView operator[](qsizetype field) const;
    // Joins fields of an unquoted text that was split at its commas, including spaces.
    QString joined(qsizetype first, qsizetype count) const;

    // For the record with the titles: returns the field that has one of these titles, ignoring case, or -1.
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
    std::deque<QString> m_linesAgain; // lines to read again after a quote that was never closed
    QString m_record;
    std::vector<Field> m_fields;
};
