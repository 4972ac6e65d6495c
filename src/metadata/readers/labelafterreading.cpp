#include "metadata/readers/labelafterreading.h"

#include "catalog/records/catalogprefs.h"
#include "metadata/client/helperprotocol.h"

int labelAfterReading(const ReaderResult &found, const ItemDetails &before, int label)
{
    const QString name = found.details.text(HelperDetail::Label), former = before.text(HelperDetail::Label);
    if (found.label && (label == 0 || name != former))
        return found.label;
    const bool isRemoved = !former.isEmpty() && name != former && (name.isEmpty() || name == "None");
    return isRemoved && hasMediaInfo(found) && Prefs::readColorLabels.get() ? 0 : label;
}
