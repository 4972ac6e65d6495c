#include "mediatools/ingest/ingestnames.h"

IngestNames::IngestNames(const QString &nameTemplate, const QString &startNumber)
    : m_template(nameTemplate)
    , m_startNumber(startNumber)
{
}

QString IngestNames::nameFor(const VextalItemCapture &file, const QString &folderOnDevice)
{
    const QString name = file.name();
    const qsizetype point = name.lastIndexOf('.');
    const QString shared = folderOnDevice + '/' + name.first(point > 0 ? point : name.size());
    const auto known = m_numbers.constFind(shared);
    const quint32 number = known == m_numbers.constEnd() ? quint32(m_numbers.size()) : *known;
    m_numbers.insert(shared, number);
    return m_template.newItemName(file, number, m_startNumber);
}

QString IngestNames::nextStartNumber() const
{
    return NameTemplate::counterText(m_startNumber, quint32(m_numbers.size()));
}
