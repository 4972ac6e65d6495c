#pragma once

#include "importers/request/importrequest.h"

#include <QFile>
#include <QXmlStreamReader>

// A foreign XML file, read in one pass and without a tree: such files can be larger than the memory. Its
// names stand as they are, with their prefixes.
class XmlExport : public QXmlStreamReader {
public:
    explicit XmlExport(const QString &path);

    bool isAt(QStringView element) const { return name().compare(element, Qt::CaseInsensitive) == 0; }
    // All text up to the end of this element, also that of the elements in it, which may nest without end.
    QString textInside();
    // For a file whose first element is right. One that is damaged further on has been read up to there.
    ImportOutcome outcome() const;

private:
    QFile m_file;
};
