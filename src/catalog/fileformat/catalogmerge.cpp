/*
 * Starts a merge from a copy of what the file holds now and puts merged header values, merged
 * fields and, if items were changed here, merged items over it. Values of the catalog itself and
 * of single items are decided by asking `newer` which side is more recent, with ID 0 for the
 * catalog. Texts must have one encoding before they are compared, so differing catalogs are
 * converted first and merged in a second call. A deleted catalog goes through the same item merge
 * against empty data, just to collect what is lost.
 */
#include "catalog/fileformat/catalogmerge.h"

#include "catalog/contents/textencoding.h"
#include "catalog/contents/updatemark.h"
#include "catalog/fileformat/itemsections.h"
#include "catalog/versions/itemmerge.h"
#include "catalog/versions/moveditems.h"
#include "catalog/versions/replacedtexts.h"
#include "core/base/bytes.h"
#include "core/base/format.h"
#include "core/text/strings.h"

namespace {
// For totals that every edit updates: adds both changes.
quint64 addChange(quint64 base, quint64 mine, quint64 theirs)
{
    // With a base of 100, 130 here and 90 in the file, the result is 120: plus 30 and minus 10.
    // The sum may wrap around in between, but unsigned arithmetic brings the result back.
    return theirs + mine - base;
}

dbmemCatBlock mergeBlocks(
    const dbmemCatBlock &base, const dbmemCatBlock &mine, const dbmemCatBlock &theirs, Newer newer)
{
    constexpr quint32 byteOrder = CatalogFlag::ByteOrder;
    const auto &[first, second] = newerFirst(mine, theirs, newer);
    // What isn't merged below stays as it is in the file, such as mCatalogIs64.
    dbmemCatBlock merged = theirs;
    const auto merge = [&](auto value) {
        merged.*value = mergeValue(base.*value, first.*value, second.*value);
    };
    merge(&dbmemCatBlock::mSizeOfVolume);
    merge(&dbmemCatBlock::mFreeSpaceOnVolume);
    merge(&dbmemCatBlock::mVolumeCreated);
    merge(&dbmemCatBlock::mVolumeModified);
    merge(&dbmemCatBlock::mCatalogCreated);
    merge(&dbmemCatBlock::mTheLabel);
    merge(&dbmemCatBlock::mLoadCatDataAtStartup);
    merge(&dbmemCatBlock::mVolumeType);
    merge(&dbmemCatBlock::mFSType);
    merge(&dbmemCatBlock::mReservedWord);
    merged.mFeatureFlags1 = mergeFlags(base.mFeatureFlags1, first.mFeatureFlags1, second.mFeatureFlags1);
    merged.mFeatureFlags2 = mergeFlags(base.mFeatureFlags2, first.mFeatureFlags2, second.mFeatureFlags2);
    merged.mMoreFlags = mergeFlags(base.mMoreFlags, first.mMoreFlags, second.mMoreFlags);
    // The byte order flags describe the bytes that are in the file now, so they must come from
    // `theirs`. A merged flag could contradict sections that a later save leaves untouched.
    merged.mMoreFlags = (merged.mMoreFlags & ~byteOrder) | (theirs.mMoreFlags & byteOrder);
    merged.mRealContentSize =
        addChange(base.mRealContentSize, mine.mRealContentSize, theirs.mRealContentSize);
    // These are valid only while this program runs, so they aren't in the file.
    merged.mCatID = mine.mCatID;
    merged.mCatFolderID = mine.mCatFolderID;
    return merged;
}

quint64 contentSize(const CatalogFields &fields)
{
    return ByteReader(fields.value(CatalogField::ContentSize)).u64();
}

void setContentSize(CatalogFields &fields, quint64 size)
{
    const QByteArray old = fields.value(CatalogField::ContentSize);
    // The size is the first eight bytes of the field, and the bytes after them are kept. The field
    // must have at least eight bytes, as sliced(8) requires this.
    fields.insert(CatalogField::ContentSize, ByteWriter().u64(size).bytes(old.sliced(8)).result());
}
}

CatalogContents mergeCatalogs(const CatalogContents &base, const CatalogContents &mine,
    const CatalogContents &theirs, LostEdits *lost, const NewerByItem &newer)
{
    const quint32 flags = base.block.mMoreFlags;
    // XOR finds a side whose encoding flag differs from the base. All three are then converted,
    // because a text in another encoding would look like an edit. The recursion ends since the
    // three agree on the flag afterwards.
    if (((flags ^ mine.block.mMoreFlags) | (flags ^ theirs.block.mMoreFlags)) & CatalogFlag::Utf8)
        return mergeCatalogs(
            withTextsInUtf8(base), withTextsInUtf8(mine), withTextsInUtf8(theirs), lost, newer);
    CatalogContents merged = theirs;
    merged.block = mergeBlocks(base.block, mine.block, theirs.block, newer(0));
    const auto &[first, second] = newerFirst(mine.fields, theirs.fields, newer(0));
    merged.fields = mergeMaps(base.fields, first, second);
    const QList<ReplacedText> replaced =
        replacedTexts(PMRStringFromUTF8(mine.fields.value(CatalogField::Name)),
            writtenTextsOfCatalog(base.fields), writtenTextsOfCatalog(first), writtenTextsOfCatalog(second));
    for (const ReplacedText &each : replaced)
        lost->log.append(formatText("this text about it was replaced: %@", {each.text}));
    lost->replaced += replaced;
    // If two computers have created a UUID at the same time, the one that was saved first is used.
    if (const QByteArray uuid = theirs.fields.value(CatalogField::Uuid); !uuid.isEmpty())
        merged.fields.insert(CatalogField::Uuid, uuid);
    // A merge by value would keep one side's total and drop the other's change, so the sum of both
    // changes replaces what mergeMaps chose.
    if (theirs.fields.value(CatalogField::ContentSize).size() >= 8)
        setContentSize(merged.fields,
            addChange(contentSize(base.fields), contentSize(mine.fields), contentSize(theirs.fields)));

    // Without changes to items here, the items copied from `theirs` are already the result.
    if (mine.itemsLoaded && !mine.data.isCopyOf(base.data)) {
        // In the older format, we can't see whether another version has updated the catalog, so assume that
        // it has.
        const bool updated = !theirs.block.mCatalogIs64 || UpdateMark::of(theirs) != UpdateMark::of(base);
        const bool keepIDs =
            theirs.block.mCatalogIs64 && UpdateMark::ofIDs(theirs) == UpdateMark::ofIDs(base);
        // Without an update, the IDs of `base` still fit the file, so ItemMerge gets no
        // MovedItems.
        const auto moved = updated
            ? std::make_shared<MovedItems>(base.data, theirs.data, keepIDs ? base.data.nextItemID() : 0)
            : nullptr;
        merged.data = ItemMerge(base.data, mine.data, theirs.data, moved, lost, newer).run();
        merged.storeHighestUsedID();
        // New items can have got the same ID here and in the update. Ours then have another one now.
        if (updated && mine.data.nextItemID() > base.data.nextItemID())
            merged.fields.remove(CatalogField::KeptItemIDs);
        // The counts in the merged block came from `theirs` and don't include items that were
        // added or removed here.
        countItems(merged.data.items, &merged.block);
    }
    return merged;
}

LostEdits editsOfDeletedCatalog(const CatalogContents &base, const CatalogContents &mine)
{
    if ((base.block.mMoreFlags ^ mine.block.mMoreFlags) & CatalogFlag::Utf8)
        return editsOfDeletedCatalog(withTextsInUtf8(base), withTextsInUtf8(mine));
    LostEdits lost;
    // The loop compares both lists by position, so writtenTextsOfCatalog must return the same
    // texts in the same order for both.
    const QStringList before = writtenTextsOfCatalog(base.fields), now = writtenTextsOfCatalog(mine.fields);
    for (qsizetype i = 0; i < now.size(); ++i) {
        // A text that was emptied here isn't reported, as there are no words to rescue.
        if (now[i].isEmpty() || now[i] == before[i])
            continue;
        lost.texts.append(now[i]);
        lost.log.append(formatText("this text about it was not saved: %@", {now[i]}));
    }
    // The merged items are discarded. Merging into empty data makes the edits fail to find their
    // items, and `lost` receives them.
    if (mine.itemsLoaded && !mine.data.isCopyOf(base.data))
        ItemMerge(base.data, mine.data, ItemData(), nullptr, &lost).run();
    return lost;
}
