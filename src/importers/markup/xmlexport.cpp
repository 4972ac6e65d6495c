#include "importers/markup/xmlexport.h"

XmlExport::XmlExport(const QString &path)
    : m_file(path)
{
    m_file.open(QIODevice::ReadOnly); // else the document ends at once, which is an error of it
    setDevice(&m_file);
    setNamespaceProcessing(false);
}

QString XmlExport::textInside()
{
    QString text;
    for (int depth = 1; depth > 0 && !atEnd();) {
        const TokenType token = readNext();
        if (token == StartElement)
            ++depth;
        else if (token == EndElement)
            --depth;
        else if (token == Characters)
            text += this->text();
    }
    return text;
}

ImportOutcome XmlExport::outcome() const
{
    return {hasError() ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
