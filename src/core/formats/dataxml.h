#pragma once

#include <QXmlStreamReader>

// Reads XML in which other programs and services store data. XML that declares entities is an error, because
// a few kilobytes could expand to gigabytes, and data doesn't need them. Documents such as SVG drawings do,
// so read those with a plain QXmlStreamReader, in Glintwick.
class DataXml : public QXmlStreamReader {
public:
    explicit DataXml(const QByteArray &text);
    explicit DataXml(const QString &text);

protected:
    // A longer declaration could give each element thousands of attributes.
    static constexpr qsizetype longestBeginning = 16384;

    // For subclasses that read from a device. They must call refuseHarmfulDeclarations() with the beginning
    // of the text.
    DataXml() = default;
    void refuseHarmfulDeclarations(QXmlStreamReader &&beginning);
};
