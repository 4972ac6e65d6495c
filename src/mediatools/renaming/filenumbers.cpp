/*
 * Numbers files by folder and base name, so a.raw and a.jpg in one folder share a number.
 */
#include "mediatools/renaming/filenumbers.h"

#include "core/text/textformats.h"

quint32 FileNumbers::ofFile(const QString &folder, const QString &name)
{
    const QString shared = folder + '/' + PMRStringStripExtension(name);
    const quint32 number = m_known.value(shared, m_next);
    // Stored numbers are below m_next, so equality means a new name.
    if (number == m_next)
        m_known.insert(shared, m_next++);
    return number;
}
