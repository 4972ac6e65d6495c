#include "catalog/items/wakingdisks.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/realitem.h"
#include "core/files/fileengine.h"
#include "platform/files/patientquestions.h"
#include "platform/volumes/sleepingdisks.h"

void wakeDiskOf(const VextalItem &item)
{
    static auto &questions = *new platform::PatientQuestions; // one at a time for each catalog
    const RealItem real(item);
    if (!real.isItem())
        return;
    // Even looking for the file can take that long.
    const auto wake = [catalog = real.catID, file = real.catItemID] {
        const QString path = dbGetCatalogItemPath(catalog, file);
        if (!path.isNull())
            platform::awaitDisk(fileSystemPath(path));
    };
    questions.ask(QByteArray::number(real.catID), wake, {});
}
