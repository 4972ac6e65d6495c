#pragma once

#include <QXmlStreamReader>

// Reads XML in which other programs and services keep data. A text that declares entities is an error: a few
// kilobytes of it could unfold into gigabytes, and data needs none. Documents such as SVG drawings do, so
// those take a plain QXmlStreamReader, in Glintwick.
class DataXml : public QXmlStreamReader {
public:
    explicit DataXml(const QByteArray &text);
    explicit DataXml(const QString &text);

protected:
    // More declarations than fit in here could give each element thousands of attributes.
    static constexpr qsizetype longestBeginning = 16384;

    // For subclasses that read a device, and then call refuseHarmfulDeclarations() for the text's beginning.
    DataXml() = default;
    void refuseHarmfulDeclarations(QXmlStreamReader &&beginning);
};
