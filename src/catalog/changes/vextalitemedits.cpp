#include "catalog/items/vextalitem.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/remembereditems.h"
#include "catalog/database/catalogidentity.h"
#include "catalog/entries/changecheck.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemmoving.h"
#include "catalog/hooks/cloudfiles.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/realitem.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/folderdata.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/fields.texts.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "core/base/results.h"
#include "core/base/undo.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/leftalone.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"

#include <QCoreApplication>
#include <cerrno>

namespace {

Result announced(Result result, const Notification<pmrToken> &notification, const pmrToken &item)
{
    if (result.tookEffect())
        announce(notification, item);
    return result;
}

Result rename(const RealItem &real, const QString &name, bool renameFile)
{
    if (real.isCatalogFolder())
        return dbSetCatalogFolderName(real.catID, name);
    if (real.isCatalog()) {
        findCatalogFileAgain(real.catID);
        return dbSetCatalogName(real.catID, name);
    }
    return real.isItem() ? dbSetCatalogItemName(real.catID, real.catItemID, name, renameFile)
                         : Result::Failed;
}

Result storeComment(const VextalItem &item, const QString &text)
{
    const RealItem real(item);
    if (real.isCatalogFolder())
        return dbSetCatalogFolderComment(real.catID, text);
    if (real.isCatalog())
        return dbSetCatalogComment(real.catID, text);
    if (!real.isItem())
        return Result::Failed;
    const QString path = item.fileIsInsideArchive() ? QString() : item.realFinderPath();
    const bool hasFile =
        !path.isNull() && feFileExists(path) && ask<Volumes>()->volumeIsCertain(real.catID, false);
    Result error = hasFile ? CatalogedFile(real.catID, real.catItemID).check(path) : Result::Ok;
    if (!error)
        error = dbSetCatalogItemComment(real.catID, real.catItemID, text);
    if (error || !hasFile)
        return error;
    // Most USB sticks can't store comments, and neither can read-only disks. People get no alert for that.
    const Result inFile = feWriteFinderComment(path, text, false);
    const bool isExpected = inFile == EOPNOTSUPP || inFile == Result::NoWritePermission;
    return inFile && !isExpected ? Result::CommentNotInFile : Result::Ok;
}

// Places, headlines and newer texts can't be edited this way, but only as metadata.
std::optional<int> editableFieldOf(StringType::Code type)
{
    constexpr IptcText::Code editedElsewhere[] = {
        IptcText::City, IptcText::State, IptcText::Country, IptcText::SubLocation, IptcText::Headline};
    if (type >= StringType::ContactAddress && type <= StringType::ContactWebsite)
        return type;
    const std::optional<IptcText::Code> text = iptcTextOf(type);
    return text && std::ranges::find(editedElsewhere, *text) == std::end(editedElsewhere) ? text
                                                                                          : std::nullopt;
}

// A value that isn't part of an ItemChange, which would make it undoable.
struct SingleValue {
    QString nameOfStep;
    std::function<QVariant(const VextalItem &)> now;
    std::function<Result(const VextalItem &, const QVariant &)> store;
};

Result changeAsStep(const VextalItem &item, const SingleValue &value, const QVariant &wanted)
{
    const RememberedItems items({VextalItem::itemWithPMRToken(item.realToken())});
    const QVariant before = value.now(item);
    const Result result = value.store(item, wanted);
    const QVariant after = value.now(item);
    if (after == before)
        return result;
    const auto takeBack = [=] {
        const ItemRef found = items.find().first();
        if (!found || value.now(*found) != after) // somebody else has changed it since
            return tellLeftAlone(1);
        const Result error = changeAsStep(*found, value, before);
        if (error && value.now(*found) == after)
            tellAndKeepStep(Text::ToRestoreValues, error, found->name());
        else if (error)
            ioErrorNameRef(Text::ToRestoreValues, error, found->name());
    };
    const qsizetype letters = before.toString().size() + after.toString().size();
    UndoManager::singleton().registerUndo(
        qApp, value.nameOfStep, takeBack, items.memory() + letters * qsizetype(sizeof(QChar)));
    return result;
}
}

Result VextalItem::renameTo(const QString &name)
{
    if (name.isEmpty() || name == u" ")
        return Result::Failed;
    // Files on Backblaze can't be renamed.
    return renameTo(name, Prefs::renameRealFile.get() && !isOnBackblaze());
}

Result VextalItem::renameTo(const QString &name, bool renameFile)
{
    if (name.isEmpty())
        return Result::EmptyName;
    const RealItem real(*this);
    if (renameFile && real.isItem() && isOnDropbox())
        return name == this->name() ? Result(Result::Ok) : ask<CloudFiles>()->rename(*this, name);
    return announced(rename(real, name, renameFile), Notify::ItemRenamed, real);
}

Result VextalItem::setString(const QString &text, StringType::Code type)
{
    const RealItem real(*this);
    if (type == StringType::Name)
        return renameTo(text);
    if (type == StringType::Comment) {
        const SingleValue comment = {
            Text::Comment(), &VextalItem::comment, [](const VextalItem &item, const QVariant &text) {
                return announced(
                    storeComment(item, text.toString()), Notify::CommentChanged, item.realToken());
            }};
        // For files, this is a part of changeItem().
        return real.isItem() ? comment.store(*this, text) : changeAsStep(*this, comment, text);
    }
    if (real.isCatalog() && type >= StringType::SerialNumber && type <= StringType::DiscYear) {
        const CatalogString::Code code = catalogStringOf(type);
        const SingleValue ofCatalog = {Text::EditOfCatalog(),
            [code](const VextalItem &item) { return dbGetCatalogString(RealItem(item).catID, code); },
            [code](const VextalItem &item, const QVariant &text) {
                return dbSetCatalogString(RealItem(item).catID, code, text.toString());
            }};
        return changeAsStep(*this, ofCatalog, text);
    }
    const std::optional<int> field = editableFieldOf(type);
    if (!field || real.isCatalog() || real.isCatalogFolder())
        return Result::Failed;
    ItemChange change;
    change.texts = {{*field, text}};
    return changeItem(*this, change);
}

Result VextalItem::setContentString(const QString &text)
{
    if (const Result refusal = isCatalogItem() ? refusalOfChanges() : Result::Failed)
        return refusal;
    const SingleValue excerpt = {Text::EditOfExcerpt(),
        [](const VextalItem &item) {
            return ItemReader(item.itemID(), item.itemSubID()).text(ItemField::TextExcerpt);
        },
        [](const VextalItem &item, const QVariant &text) {
            return dbSetCatItemString(
                item.itemID(), item.itemSubID(), ItemString::TextExcerpt, text.toString());
        }};
    return changeAsStep(*this, excerpt, text);
}

Result VextalItem::setLabelIndex(int label)
{
    constexpr int lastLabel = 15;
    const RealItem real(*this);
    if (label < 0 || label > lastLabel)
        return Result::Failed;
    if (!real.isItem()) {
        const SingleValue inLibrary = {
            Text::Label(), &VextalItem::currentLabelIndex, [](const VextalItem &item, const QVariant &label) {
                return announced(item.storeLabel(label.toInt()), Notify::LabelChanged, item.realToken());
            }};
        return changeAsStep(*this, inLibrary, label);
    }
    ItemChange change;
    change.labelIndex = label;
    return changeItem(*this, change);
}

Result VextalItem::storeLabel(int label) const
{
    const RealItem real(*this);
    if (real.isCatalogFolder())
        return dbGetCatFolderLocked(real.catID) ? Result::Failed : dbSetCatFolderLabel(real.catID, label);
    return real.isCatalog() ? dbSetCatalogLabel(real.catID, label) : Result(Result::Failed);
}

Result VextalItem::pleaseDelete(TrashedItem *trashed)
{
    const RealItem real(*this);
    if (real.isItem())
        return dbDeleteCatalogItem(real.catID, real.catItemID);
    if (real.isCatalog() && dbGetCatalogFileIsLocked(real.catID))
        return Result::CatalogLocked;
    if (real.isCatalog())
        return trashCatalog(real.catID, trashed);
    if (!real.isCatalogFolder() || real.catID == 0)
        return Result::Failed;
    return lsKillCatFolder(real.catID, trashed);
}

bool VextalItem::moveToNewFolder(quint32 folder, bool copySidecarFiles)
{
    const RealItem real(*this);
    return real.isItem()
        && moveItemWithFile(real.catID, real.catItemID, folder, copySidecarFiles).tookEffect();
}
