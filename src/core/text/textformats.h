#pragma once

#include <QString>
#include <functional>

// Whether sizes count in steps of 1000 (KB, MB) or 1024 (KiB, MiB); pmrStringInitString() sets it from
// the preferences.
void setKiloIs1000(bool decimal);

QString PMRStringMakeUInt64String(quint64 n);
QString PMRStringMakeGroupedNumberString(quint64 n);
QString PMRStringMakeByteCountString(quint64 n);
QString PMRStringMakeFullSizeString(quint64 n);
QString PMRStringMakeSizeString(quint64 n);
QString PMRStringMakeSizeWithByteCountString(quint64 n);
QString makeSmallSizeString(quint64 n);
QString PMRStringMakeDurationString(quint32 seconds);

QString PMRStringCreateURLEscaped(const QString &s);
QString PMRStringCreateURLUnescaped(const QString &s);

// Plain scanning of small XML texts: what stands between the tags is returned as it stands.
QString PMRStringSimpleXMLParserFindTag(const QString &text, const QString &prefix);
QString PMRStringSimpleXMLParserFindData(const QString &text, const QString &tag);
QString PMRStringSimpleXMLParserFindNthData(const QString &text, const QString &tag, int n);
void PMRStringSimpleXMLParserForEachItem(
    const QString &text, const QString &tag, const std::function<void(const QString &content)> &handler);
void PMRStringSimpleXMLParserForEachItemCanModify(
    QString &text, const QString &tag, const std::function<bool(QString &element)> &handler);
void PMRStringAppendXMLTag(QString &m, const QString &value, const QString &tag);
void PMRStringAppendXMLTagUInt64(QString &m, quint64 n, const QString &tag);

QString PMRStringStripExtension(const QString &name);
QString PMRStringGetItemPath(const QString &text, QChar separator);
QString PMRStringGetItemName(const QString &text, QChar separator);
