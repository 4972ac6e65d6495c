#pragma once

#include "core/formats/textfileparser.h"
#include "importers/request/importrequest.h"

#include <QStringList>

// Reads a text file with tabs between the fields of a line.
class TabbedText {
public:
    TabbedText(const QString &path, Progress &progress, TextEncoding otherwise = TextEncoding::MacRoman);

    bool next(); // goes to the next line, initially the first; false at the end and after Stop
    bool joinNext(); // continues the last field with the next line, because texts can have several lines
    void joinFirstFields(); // joins the first two fields with a space
    const QString &line() const { return m_line; }
    qsizetype size() const { return m_fields.size(); }
    // Empty if the line has no such field, as with column -1.
    QString operator[](qsizetype column) const { return m_fields.value(column); }
    const QStringList &fields() const { return m_fields; }

    // For the line with the titles: returns the field that has one of these titles, ignoring case, or -1.
    qsizetype column(std::initializer_list<QStringView> titles) const;

    ImportOutcome outcome() const; // call this at the end, to see whether the whole file could be read

private:
    const std::unique_ptr<TextFileParser> m_parser;
    Progress &m_progress;
    QString m_line;
    QStringList m_fields;
};
