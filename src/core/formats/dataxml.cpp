#include "core/formats/dataxml.h"

DataXml::DataXml(const QByteArray &text)
    : QXmlStreamReader(text)
{
    refuseHarmfulDeclarations(QXmlStreamReader(text.left(longestBeginning)));
}

DataXml::DataXml(const QString &text)
    : QXmlStreamReader(text)
{
    refuseHarmfulDeclarations(QXmlStreamReader(text.left(longestBeginning)));
}

// They stand before the first element, and readNextStartElement() passes over them without a word.
void DataXml::refuseHarmfulDeclarations(QXmlStreamReader &&beginning)
{
    beginning.setEntityExpansionLimit(0); // those that begin with "%" unfold among the declarations already
    while (!beginning.atEnd() && !beginning.isStartElement() && !beginning.isDTD())
        beginning.readNext();
    if (!beginning.entityDeclarations().isEmpty())
        raiseError("it declares entities");
    else if (beginning.error() == PrematureEndOfDocumentError)
        raiseError("it has no element, or declares too much before it");
}
