#include "editing/commands/creationdates.h"

#include "catalog/changes/itemjob.h"
#include "catalog/changes/remembereditems.h"
#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemedits.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/announce.h"
#include "core/base/undo.h"
#include "core/feedback/leftalone.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "editing/commands/commands.texts.h"
#include "platform/files/attributes.h"

#include <QCoreApplication>

namespace {
// Nobody can change a file's real creation date, so another one is stored beside it. Invalid if there is
// none.
QDateTime storedDate(const QString &path)
{
    constexpr qint64 nanosecondsEachMs = 1'000'000;
    const QByteArray bytes = fileSystemPath(path);
    const auto stored = bytes.isNull() ? std::nullopt : platform::storedCreationDate(bytes);
    return stored ? QDateTime::fromMSecsSinceEpoch(*stored / nanosecondsEachMs) : QDateTime();
}

Result storeDate(const QString &path, const QDateTime &date)
{
    return date.isValid()
        ? feSetFileCreationDate(path, date)
        : Result(platform::removeAttribute(fileSystemPath(path), platform::creationDateAttribute));
}

Result setCreationDate(const VextalItem &item, const QString &path, const QDateTime &date)
{
    const pmrToken real = item.realToken();
    if (path.isNull() || !feFileExists(path))
        return Result::FileNotFound;
    if (!takesCreationDate(item))
        return Result::AccessDenied;
    if (const Result another = CatalogedFile(real.catID, real.catItemID).check(path))
        return another;
    if (const Result error = storeDate(path, date))
        return error;
    const Result error = dbUpdateDatesAndSizesForItem(real.catID, real.catItemID);
    announce(Notify::CatalogTextChanged, real);
    return error;
}

using Register = decltype(&UndoManager::registerUndo);

void offerToSet(const RememberedItems &items, const QList<NewCreationDate> &dates, Register how)
{
    if (dates.isEmpty())
        return;
    const auto set = [items, dates] {
        ItemList there;
        QList<NewCreationDate> theirDates;
        const ItemList found = items.find();
        for (qsizetype i = 0; i < found.size(); ++i) {
            if (!found[i])
                continue;
            there << found[i];
            theirDates << dates[i];
        }
        tellLeftAlone(found.size() - there.size());
        setCreationDates(there, theirDates);
    };
    (UndoManager::singleton().*how)(qApp, items.nameOfStep(Text::ChangeOfCreationDate()), set,
        items.memory() + dates.size() * qsizetype(sizeof(NewCreationDate)));
}
}

bool takesCreationDate(const VextalItem &item)
{
    return item.isEditable() && !item.isWriteProtected() && !item.fileIsInsideArchive();
}

void setCreationDates(const ItemList &items, const QList<NewCreationDate> &dates)
{
    const RememberedItems remembered(items);
    QHash<const VextalItem *, qsizetype> waiting;
    for (qsizetype i = 0; i < items.size(); ++i)
        waiting.insert(items[i].get(), i);
    QList<qsizetype> changed;
    QList<NewCreationDate> former;
    qsizetype leftAlone = 0;
    const auto work = [&](const VextalItem &item, const QString &path) -> int {
        const qsizetype place = waiting.take(&item);
        const NewCreationDate &wanted = dates[place];
        const QDateTime before = storedDate(path);
        if (wanted.replaces && *wanted.replaces != before) {
            ++leftAlone;
            return Result::Ok;
        }
        const Result result = setCreationDate(item, path, wanted.date);
        if (const QDateTime now = storedDate(path); now != before) {
            changed << place;
            former << NewCreationDate{before, now};
        } else if (mayWorkLater(result)) {
            waiting.insert(&item, place);
        }
        return result;
    };
    runOnItems(items,
        {.title = Text::SettingCreationDates,
            .operation = Text::ToSetCreationDate,
            .files = ItemJob::Files::Changed,
            .thread = ItemJob::Thread::Main,
            .notification = Notify::CatalogTextChanged,
            .mostOneByOne = 9},
        work);
    tellLeftAlone(leftAlone);
    offerToSet(remembered.only(changed), former, &UndoManager::registerUndo);

    // People may have pressed Stop during an undo, or the disk isn't connected, full or write-protected.
    QList<qsizetype> missed = waiting.values();
    std::ranges::sort(missed);
    QList<NewCreationDate> theirDates;
    for (const qsizetype place : missed)
        theirDates << dates[place];
    offerToSet(remembered.only(missed), theirDates, &UndoManager::registerRest);
}
