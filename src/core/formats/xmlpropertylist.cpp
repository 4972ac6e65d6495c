/*
 * Turns an XML property list into nested QVariant values. read() steps to the root value, and
 * value() passes each element to dictionary(), array() or scalar(); the first two call value()
 * again for what they contain. They share one stream reader, and each must leave it at the end of
 * its own element, so that the caller finds the next sibling. Errors are raised on the reader,
 * which ends the loops and makes read() discard the partial result.
 */
#include "core/formats/dataxml.h"
#include "core/formats/propertylistreaders.h"
#include "core/text/strings.h"
#include "core/values/dates.h"

namespace {

class XmlListReader {
public:
    // The bytes aren't copied here, so they must stay valid as long as the reader is used.
    explicit XmlListReader(QByteArrayView bytes)
        : m_xml(QByteArray::fromRawData(bytes.data(), bytes.size()))
    {
    }

    QVariant read()
    {
        if (!m_xml.readNextStartElement())
            return {};
        // The root may also be the value itself, without a plist element around it.
        if (m_xml.name() == u"plist" && !m_xml.readNextStartElement())
            return {};
        const QVariant result = value(0);
        return m_xml.hasError() ? QVariant() : result;
    }

private:
    QVariant value(int depth)
    {
        // The view is only good until the reader moves on, so scalar() gets a copy.
        const QStringView kind = m_xml.name();
        if (depth > maxPropertyListDepth)
            m_xml.raiseError("nested too deeply");
        else if (kind == u"dict")
            return dictionary(depth);
        else if (kind == u"array")
            return array(depth);
        else
            return scalar(kind.toString());
        return {};
    }

    QVariant scalar(const QString &kind)
    {
        const QString text = m_xml.readElementText();
        // Null becomes an empty text, so that an empty element still counts as a string.
        if (kind == "string")
            return text.isNull() ? QString("") : text;
        if (kind == "integer")
            return leadingNumber(text).value_or(0);
        if (kind == "real")
            return leadingDouble(text).value_or(0);
        if (kind == "true" || kind == "false")
            return kind == "true";
        if (kind == "data")
            return QByteArray::fromBase64(text.toLatin1());
        if (kind == "date") {
            const QDateTime date = QDateTime::fromString(text.trimmed(), Qt::ISODate);
            // An unreadable date becomes a null QDateTime and doesn't make the whole list fail.
            return date.isValid() ? civilFromUnixTime(date.toSecsSinceEpoch()) : QDateTime();
        }
        m_xml.raiseError("no property list");
        return {};
    }

    QVariant array(int depth)
    {
        QVariantList result;
        while (m_xml.readNextStartElement())
            result.append(value(depth + 1));
        return result;
    }

    QVariant dictionary(int depth)
    {
        QVariantMap result;
        while (m_xml.readNextStartElement()) {
            const bool isKey = m_xml.name() == u"key";
            const QString key = m_xml.readElementText();
            // This also catches a last key that no value follows.
            if (!isKey || !m_xml.readNextStartElement()) {
                m_xml.raiseError("a value without its key");
                break;
            }
            // If a key occurs twice, the later value replaces the earlier one.
            result.insert(key, value(depth + 1));
        }
        return result;
    }

    DataXml m_xml;
};

}

QVariant readXmlPropertyList(QByteArrayView bytes)
{
    return XmlListReader(bytes).read();
}
