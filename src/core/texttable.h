#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

// The texts of one language. A line of the file holds a key and a text in quotes:
//    1100:289 "Free space"      table and index
//    11 "Tavrolind"             a bare number, index of table 0
// The escapes are \n \t \" and \\; lines that are empty or begin with # count for nothing.
class TextTable {
public:
    // Lines that cannot be read and repeated keys are left out and told in `problems`.
    explicit TextTable(const QString &content, QStringList *problems = nullptr);

    QString text(quint32 table, quint32 index) const { return m_texts.value(key(table, index)); }
    bool contains(quint32 table, quint32 index) const { return m_texts.contains(key(table, index)); }
    qsizetype size() const { return m_texts.size(); }

private:
    static quint64 key(quint32 table, quint32 index) { return quint64(table) << 32 | index; }
    bool addLine(QStringView line);

    QHash<quint64, QString> m_texts;
};
