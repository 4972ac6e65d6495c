#pragma once

#include <QString>
#include <functional>

// Plain scanning of small XML texts: what stands between the tags is returned as it stands.
// New code reads XML with QXmlStreamReader. Only for our own stored forms, whose values stand unescaped, it
// uses XMLTagContent() and its siblings; the PMRStringSimpleXMLParser functions, which take "Binary data" for
// no value, are for exiftool's output and the formats that already use them.
QString PMRStringSimpleXMLParserFindTag(const QString &text, const QString &prefix);
QString PMRStringSimpleXMLParserFindData(const QString &text, const QString &tag);
QString PMRStringSimpleXMLParserFindNthData(const QString &text, const QString &tag, int n);
void PMRStringSimpleXMLParserForEachItem(
    const QString &text, const QString &tag, const std::function<void(const QString &content)> &handler);
void PMRStringSimpleXMLParserForEachItemCanModify(
    QString &text, const QString &tag, const std::function<bool(QString &element)> &handler);
void PMRStringAppendXMLTag(QString &m, const QString &value, const QString &tag);
void PMRStringAppendXMLTagUInt64(QString &m, quint64 n, const QString &tag);
// The same, indented by a tab.
void appendXMLTag(QString &s, const QString &tag, const QString &value);
void appendXMLTagWithBOOL(QString &s, const QString &tag, bool value); // YES or NO, as XMLTagContentBOOL()

QString XMLTagContent(const QString &s, const QString &tag);
QString XMLTagContentWithTag(const QString &s, const QString &tag);
bool XMLTagContentBOOL(const QString &s, const QString &tag);
QString XMLTagContent(const QString &s, const QString &tag, quint32 *offset);
QString getEntireNthXMLTag(const QString &s, const QString &tag, quint32 index);
QString xmlAttribute(const QString &s, const QString &name, const QString &quote);
bool xmlExtractTag(const QString &s, QString *tag, QString *content);
