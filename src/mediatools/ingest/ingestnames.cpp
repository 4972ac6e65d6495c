/*
 * Fills the name template with the start number and a number found by the file's folder and name
 * on the device; nextStartNumber() continues from the same m_numbers.
 */
#include "mediatools/ingest/ingestnames.h"

IngestNames::IngestNames(const QString &nameTemplate, const QString &startNumber)
    : m_template(nameTemplate)
    , m_startNumber(startNumber)
{
}

QString IngestNames::nameFor(const VextalItemCapture &file, const QString &folderOnDevice)
{
    return m_template.newItemName(file, m_numbers.ofFile(folderOnDevice, file.name()), m_startNumber);
}

QString IngestNames::nextStartNumber() const
{
    return NameTemplate::counterText(m_startNumber, m_numbers.next());
}
