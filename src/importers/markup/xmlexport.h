#pragma once

#include "core/formats/dataxml.h"
#include "importers/request/importrequest.h"

#include <QFile>

// The file as the XML reader wants it: where it names no encoding, what is not UTF-8 in it comes from
// Windows.
class XmlFile : public QIODevice {
public:
    explicit XmlFile(const QString &path);

    bool isSequential() const override { return true; }

protected:
    qint64 readData(char *data, qint64 longest) override;
    qint64 writeData(const char *, qint64) override { return -1; }

private:
    QByteArray nextPortion();

    QFile m_file;
    bool m_isAsNamed = false; // the reader knows the encoding
    bool m_isFromWindows = false;
    QByteArray m_portion;
    qsizetype m_place = 0; // in the portion
};

// A foreign XML file, read in one pass and without a tree: such files can be larger than the memory. Its
// names stand as they are, with their prefixes.
class XmlExport : public DataXml {
public:
    explicit XmlExport(const QString &path);

    bool isAt(QStringView element) const { return name().compare(element, Qt::CaseInsensitive) == 0; }
    // All text up to the end of this element, also that of the elements in it, which may nest without end.
    QString textInside();
    // For a file whose first element is right. One that is damaged further on has been read up to there.
    ImportOutcome outcome() const;

private:
    XmlFile m_file;
};
