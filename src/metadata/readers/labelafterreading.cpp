/*
 * Decides whether an item takes the label in its file, loses its label or keeps it, by comparing
 * the label's name in the file with the one remembered from the last reading.
 */
#include "metadata/readers/labelafterreading.h"

#include "catalog/entries/labelinfile.h"
#include "catalog/records/catalogprefs.h"

int labelAfterReading(const ReaderResult &found, const ItemDetails &before, int label)
{
    const QString name = found.details.text(LabelInFile::name), former = before.text(LabelInFile::name);
    const bool wasRemoved = before.number(ItemDetail::MoreFlags) & LabelInFile::wasRemoved;
    // If the name is unchanged, the file's label is still used for an item without one, unless
    // people have removed it.
    if (found.label && (name != former || (label == 0 && !wasRemoved)))
        return found.label;
    // Without a former name, nothing can have been removed.
    const bool isRemoved = !former.isEmpty() && name != former && (name.isEmpty() || name == "None");
    return isRemoved && hasMediaInfo(found) && Prefs::readColorLabels.get() ? 0 : label;
}
