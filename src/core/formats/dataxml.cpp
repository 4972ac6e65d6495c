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

// Entity declarations come before the first element, and readNextStartElement() would silently skip them.
void DataXml::refuseHarmfulDeclarations(QXmlStreamReader &&beginning)
{
    beginning.setEntityExpansionLimit(0); // entities with "%" are expanded within the declarations
    while (!beginning.atEnd() && !beginning.isStartElement() && !beginning.isDTD())
        beginning.readNext();
    if (!beginning.entityDeclarations().isEmpty())
        raiseError("it declares entities");
    else if (beginning.error() == PrematureEndOfDocumentError)
        raiseError("it has no element, or declares too much before it");
}
