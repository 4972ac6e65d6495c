#pragma once

#include <QString>
#include <functional>

// Simple scanning of small XML texts. Returns what is between the tags without unescaping it.
// In new code, read XML with QXmlStreamReader. Use XMLTagContent() and the functions below it only for
// formats of our own that store their values unescaped. The PMRStringSimpleXMLParser functions treat "Binary
// data" as no value. They are for exiftool's output and the formats that already use them.
QString PMRStringSimpleXMLParserFindTag(const QString &text, const QString &prefix);
QString PMRStringSimpleXMLParserFindData(const QString &text, const QString &tag);
QString PMRStringSimpleXMLParserFindNthData(const QString &text, const QString &tag, int n);
void PMRStringSimpleXMLParserForEachItem(
    const QString &text, const QString &tag, const std::function<void(const QString &content)> &handler);
void PMRStringSimpleXMLParserForEachItemCanModify(
    QString &text, const QString &tag, const std::function<bool(QString &element)> &handler);
void PMRStringAppendXMLTag(QString &m, const QString &value, const QString &tag);
void PMRStringAppendXMLTagUInt64(QString &m, quint64 n, const QString &tag);
// The same, indented with a tab.
void appendXMLTag(QString &s, const QString &tag, const QString &value);
void appendXMLTagWithBOOL(QString &s, const QString &tag, bool value); // YES or NO

QString XMLTagContent(const QString &s, const QString &tag);
QString XMLTagContentWithTag(const QString &s, const QString &tag);
bool XMLTagContentBOOL(const QString &s, const QString &tag);
QString XMLTagContent(const QString &s, const QString &tag, quint32 *offset);
QString getEntireNthXMLTag(const QString &s, const QString &tag, quint32 index);
QString xmlAttribute(const QString &s, const QString &name, const QString &quote);
bool xmlExtractTag(const QString &s, QString *tag, QString *content);
