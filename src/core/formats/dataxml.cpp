#include "core/formats/dataxml.h"

DataXml::DataXml(const QByteArray &text)
    : QXmlStreamReader(text)
{
    refuseEntities(QXmlStreamReader(text));
}

DataXml::DataXml(const QString &text)
    : QXmlStreamReader(text)
{
    refuseEntities(QXmlStreamReader(text));
}

// They stand before the first element, and readNextStartElement() passes over them without a word.
void DataXml::refuseEntities(QXmlStreamReader &&sameText)
{
    sameText.setEntityExpansionLimit(0); // those that begin with "%" unfold among the declarations already
    while (!sameText.atEnd() && !sameText.isStartElement() && !sameText.isDTD())
        sameText.readNext();
    if (!sameText.entityDeclarations().isEmpty())
        raiseError("it declares entities");
}
