#include "catalog/database/serialnumbers.h"

#include "catalog/database/coresync.h"
#include "catalog/database/database.h"
#include "catalog/database/database.texts.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/patientlook.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/patientmessages.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "platform/files/patientquestions.h"

#include <QSet>

static QSet<quint32> &catalogsOfOthers()
{
    static QSet<quint32> catalogs;
    return catalogs;
}

void setMadeElsewhere(quint32 catalog, bool isMadeElsewhere)
{
    if (isMadeElsewhere)
        catalogsOfOthers().insert(catalog);
    else
        catalogsOfOthers().remove(catalog);
}

static void takeInCatalogsOfOthers()
{
    if (VXCoreDatabase *database = VXCoreDatabase::instance(); database && RunLoop::isMainThread())
        database->sync()->takeInChanges();
}

QString newSerialNumber()
{
    takeInCatalogsOfOthers();
    QSet<QByteArray> taken;
    for (const CatalogRef &catalog : CatalogList::singleton().all())
        taken << catalog->field(CatalogField::OwnSerialNumber);
    return prefCopyNewCatalogSerialNumber(
        [&](const QString &number) { return taken.contains(number.toUtf8()); });
}

// People may have written the old number on the disk.
static void tellAboutNewNumber(const QString &catalog, const QString &old, const QString &number)
{
    TavForceLog(formatText(
        "another computer has used the serial number %@ as well, '%@' now has %@", {old, catalog, number}));
    RunLoop::after(0, VXCoreDatabase::instance(), [=] {
        const PatientMessages messages;
        displayMessageAndInformation(
            Text::SerialNumberHasChanged(catalog, number), Text::WhySerialNumberHasChanged(old));
    });
}

static void giveNewNumber(const CatalogRef &catalog)
{
    const QString number = newSerialNumber();
    tellAboutNewNumber(
        catalog->name(), QString::fromUtf8(catalog->field(CatalogField::OwnSerialNumber)), number);
    dbSetCatalogString(catalog->id(), CatalogString::SerialNumber, number)
        .logFailure("giving a catalog another serial number");
    CatalogStorage::save(*catalog).ignore("the periodic save tries again, and tells people");
}

// If two catalogs have the same number, the one with the higher UUID gets a new one. The other computer may
// not see our catalog at all, so after the last check we change ours in any case. The same goes for a catalog
// that comes so late that the other computer doesn't look any more, and its catalog may then have been there
// when the program started.
static void lookForSameNumber(quint32 id, const QByteArray &number, int furtherLooks, bool isLate)
{
    constexpr double secondsUntilSharesShowNewFiles = 30;
    const bool givesWay = isLate || furtherLooks == 0;
    takeInCatalogsOfOthers();
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog || number.isEmpty() || catalog->field(CatalogField::OwnSerialNumber) != number)
        return;
    const QByteArray uuid = catalog->field(CatalogField::Uuid);
    const CatalogList::List all = CatalogList::singleton().all();
    const auto winsOver = [&](const CatalogRef &other) {
        const QByteArray otherUuid = other->field(CatalogField::Uuid);
        return other->field(CatalogField::OwnSerialNumber) == number && otherUuid != uuid
            && (isLate || catalogsOfOthers().contains(other->id())) && (otherUuid < uuid || givesWay);
    };
    if (std::ranges::any_of(all, winsOver)) {
        giveNewNumber(catalog);
        keepSerialNumberUnique(id);
    } else if (furtherLooks > 0) {
        const auto await = [folder = fileSystemPath(CatalogFolders::singleton().databasePath())] {
            platform::awaitAnswerOf(folder); // the main thread must not wait for a server that hangs
            return true;
        };
        const auto look = [=](bool) { lookForSameNumber(id, number, furtherLooks - 1, false); };
        RunLoop::after(secondsUntilSharesShowNewFiles, VXCoreDatabase::instance(),
            [=] { lookPatiently(VXCoreDatabase::instance(), await, look); });
    }
}

void keepSerialNumberUnique(quint32 catalog, bool isLate)
{
    constexpr int furtherLooks = 2;
    if (const CatalogRef found = CatalogList::singleton().find(catalog))
        lookForSameNumber(catalog, found->field(CatalogField::OwnSerialNumber), furtherLooks, isLate);
}
