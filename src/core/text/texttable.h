#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

// The texts of one language. Each line of the file has a key and a text in quotes:
//    FreeSpace "Free space"     a name, unique within its file
//    1100:289 "Free space"      table and index
//    1100:2 Cancel "Cancel"     both
//    11 "Tavrolind"             a bare number, index of table 0
//    GPS:a1 "OpenStreetMap"     a named table and a key in it
// Two kinds of lines have no text:
//    1102:1-32 MediaNames       a name for a run of numbered texts
//    [app/app.texts]            added by the build, which joins the files
// Placeholders are those of formatText(). Use %'i for counts: it separates thousands as people's locale does.
// The escapes are \n \t \" and \\. Empty lines and lines that begin with # are ignored.
class TextTable {
public:
    // Skips lines that can't be read and repeated keys, and lists them in `problems`.
    explicit TextTable(const QString &content, QStringList *problems = nullptr);

    QString text(quint32 table, quint32 index) const { return m_texts.value(key(table, index)); }
    bool contains(quint32 table, quint32 index) const { return m_texts.contains(key(table, index)); }
    QString text(const QString &table, const QString &key) const { return text(table + ':' + key); }
    QString text(const QString &tableAndKey) const { return m_named.value(tableAndKey); }
    qsizetype size() const { return m_texts.size() + m_named.size(); }

private:
    static quint64 key(quint32 table, quint32 index) { return quint64(table) << 32 | index; }
    bool addLine(QStringView line);
    bool addNumbered(QStringView name, const QString &text);
    bool addNamed(const QString &name, const QString &text);

    QString m_file; // the file that the current lines belong to
    QHash<quint64, QString> m_texts;
    QHash<QString, QString> m_named;
};
