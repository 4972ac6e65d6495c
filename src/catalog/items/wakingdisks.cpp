#include "catalog/items/wakingdisks.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/realitem.h"
#include "core/files/fileengine.h"
#include "platform/patientquestions.h"
#include "platform/sleepingdisks.h"

// Even looking for the file can take that long, so the other thread does it.
static void awaitDiskOf(quint32 catalog, quint32 item)
{
    const QString path = item ? dbGetCatalogItemPath(catalog, item) : catalogStartPath(catalog);
    if (!path.isNull())
        platform::awaitDisk(fileSystemPath(path));
}

void wakeDiskOf(const VextalItem &item)
{
    static auto &questions = *new platform::PatientQuestions; // one at a time for each catalog
    const RealItem real(item);
    if (!real.isItem() && !real.isCatalog())
        return;
    const auto wake = [catalog = real.catID, file = real.isItem() ? real.catItemID : 0] {
        awaitDiskOf(catalog, file);
    };
    questions.ask(QByteArray::number(real.catID), wake, {});
}
