#pragma once

#include "core/formats/textfileparser.h"
#include "importers/request/importrequest.h"

#include <QStringList>

// Reads a text file whose lines are fields between tabs.
class TabbedText {
public:
    TabbedText(const QString &path, Progress &progress, TextEncoding otherwise = TextEncoding::MacRoman);

    bool next(); // to the first line, and then on; false at the end and after Stop
    bool joinNext(); // the next line continues this one
    void joinFirstFields(); // two, with a blank
    const QString &line() const { return m_line; }
    qsizetype size() const { return m_fields.size(); }
    // Empty when the line has no such field, as for the column -1.
    QString operator[](qsizetype column) const { return m_fields.value(column); }
    const QStringList &fields() const { return m_fields; }

    // In a line of titles: which field has one of these, whatever its case; -1 for none.
    qsizetype column(std::initializer_list<QStringView> titles) const;

    ImportOutcome outcome() const; // at the end: whether all could be read

private:
    const std::unique_ptr<TextFileParser> m_parser;
    Progress &m_progress;
    QString m_line;
    QStringList m_fields;
};
