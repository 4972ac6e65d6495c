#pragma once

#include "core/formats/dataxml.h"
#include "importers/request/importrequest.h"

#include <QFile>

// Converts a file for the XML reader. If the file doesn't declare an encoding and isn't UTF-8, it is read as
// Windows-1252.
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
    bool m_isAsNamed = false; // the declared encoding is right, so the reader decodes it
    bool m_isFromWindows = false;
    QByteArray m_portion;
    qsizetype m_place = 0; // position in m_portion
};

// Another program's XML file, read in one pass, because such files can be larger than the memory. Names
// include their prefixes.
class XmlExport : public DataXml {
public:
    explicit XmlExport(const QString &path);

    bool isAt(QStringView element) const { return name().compare(element, Qt::CaseInsensitive) == 0; }
    // Returns all text in this element, including that of nested elements, which may have any depth.
    QString textInside();
    // For files whose first element was right. If the file is damaged, everything before the damage has been
    // read.
    ImportOutcome outcome() const;

private:
    XmlFile m_file;
};
