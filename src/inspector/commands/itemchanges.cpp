/*
 * Writes names and texts that people typed, and tells them if something goes wrong. Both ways of
 * writing follow the same steps: while the catalog is being updated, the edit is left for later;
 * otherwise an attempt is opened, the change is made, and the attempt is settled only if the
 * change took effect. The two kinds of edits tell EditedItems how to show an edit and how to write
 * it, which leads back to the same functions.
 */
#include "inspector/commands/itemchanges.h"

#include "catalog/changes/itemchange.h"
#include "catalog/items/realitem.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/catalogprefs.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/unsavedtext.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/text/safetexts.h"
#include "core/text/stringutils.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemdeleting.h"
#include "mediatools/renaming/batchrename.h"
#include "typing/editeditems.h"

// People who edit a name in place may believe that this renames the file, too.
static void sayOnceThatFileKeepsName(const VextalItem &item)
{
    static const Pref wasSaid("SaidThatFilesKeepNames", false);
    // The message counts as said only once it is really shown, so items without a file, on
    // Backblaze or offline don't use it up.
    if (wasSaid.get() || !hasOwnFile(item) || item.isOnBackblaze() || !item.isOnlineNow())
        return;
    wasSaid.set(true);
    displayMessageAndInformation(
        Text::OnlyNameInCatalogChanged(), Text::HowToRenameFilesToo(Text::RenamingAlsoRenamesOnDisk()));
}

bool renameAndTell(VextalItem &item, const QString &name)
{
    const bool renamesFile = Prefs::renameRealFile.get();
    const QString before = item.name();
    const bool isDone = renameAndTell(item, name, renamesFile);
    // Comparing the names leaves out renames that failed, were left for later or changed nothing.
    if (!renamesFile && item.name() != before)
        sayOnceThatFileKeepsName(item);
    return isDone;
}

static bool waitsForUpdate(const VextalItem &item, const EditKind &kind, const QVariantList &typed)
{
    // Edits that already wait get their turn before this one. If the catalog is still being
    // updated, this edit joins them, and true tells the caller to stop there.
    EditedItems::writeWhatWaits();
    const RealItem real(item);
    return real.isItem() && real.isBeingUpdated()
        && EditedItems({VextalItem::itemWithPMRToken(item.realToken())}).leaveForLater(kind, typed);
}

static QString typedText(const QVariantList &typed)
{
    return typed.value(0).toString();
}

static QString nameOf(const VextalItem *item, const QVariantList &typed)
{
    // Without an item, the typed text itself serves as the name.
    return item ? item->name() : typedText(typed);
}

static TypedChange changeOfName(const QVariantList &typed)
{
    return {.name = typedText(typed)};
}

static const EditKind nameEdit(
    "name", typedText, nameOf, changeOfName, [](const ItemList &items, const QVariantList &typed) {
        // The list holds the name first and then whether to rename the file, in the order in which
        // renameAndTell puts them.
        renameAndTell(*items.first(), typed.value(0).toString(), typed.value(1).toBool());
    });

void renameAndTell(const EditedItems &item, const QString &name, bool renameFile)
{
    // Blank names are dropped here, before an edit is begun.
    if (!name.trimmed().isEmpty())
        item.write(nameEdit, {name, renameFile});
}

static QString textOf(const VextalItem *item, const QVariantList &typed)
{
    // For texts, the second value is the code of the type, stored as a number.
    return item ? item->stringForType(StringType::Code(typed.value(1).toInt())) : typedText(typed);
}

static TypedChange changeOfText(const QVariantList &typed)
{
    const auto type = StringType::Code(typed.value(1).toInt());
    TypedChange change;
    if (type == StringType::Comment)
        change.comment = typedText(typed);
    else
        change.texts.insert(iptcTextOf(type).value_or(IptcText::Code(type)), typedText(typed));
    return change;
}

static const EditKind textEdit(
    "text", typedText, textOf, changeOfText, [](const ItemList &items, const QVariantList &typed) {
        setStringAndTell(*items.first(), typed.value(0).toString(), StringType::Code(typed.value(1).toInt()));
    });

// Without its suffix, no program would know that the file is a photo.
static QString withSuffixOfPhoto(const VextalItem &item, const QString &name)
{
    const QString old = item.fileName();
    // For the photo beach.jpg, "sunset" becomes "sunset.jpg", while "sunset.png" stays, because
    // its kind is known.
    return !name.isEmpty() && item.isPhoto() && !item.isFolder() && !fileKinds(name)
        ? name + old.sliced(extensionStart(old))
        : name;
}

bool renameAndTell(VextalItem &item, const QString &wanted, bool renameFile)
{
    const QString typed = renameFile ? withSuffixOfPhoto(item, nameAsTyped(wanted)) : nameAsTyped(wanted);
    // A name that was merely confirmed is left as it is, since putting it in one line might change
    // it.
    const QString name = typed == item.name() ? typed : textInOneLine(typed);
    if (name.isEmpty() || name == u" ")
        return false;
    if (waitsForUpdate(item, nameEdit, {name, renameFile}))
        return true;
    // Records the name as people typed it, before the suffix and other corrections.
    EditedItems::Attempt attempt(item.shared_from_this(), nameEdit, {wanted, renameFile});
    const NewName before = namesOf(item.shared_from_this());
    // Only names that newly start with a dot are refused, and renameTo isn't called for them.
    // Changing ".a" to ".b" is allowed.
    const bool wouldHide =
        name.startsWith('.') && !before.name.startsWith('.'); // and updates drop hidden files
    const Result result = wouldHide ? Result(Result::HiddenName) : item.renameTo(name, renameFile);
    if (result.tookEffect())
        attempt.settle();
    else
        EditedItems::writingFails(); // there's no message if people have canceled
    if (result.tookEffect() && item.name() != before.name)
        offerToRenameBack({before});
    // A result that counts as true reports a problem, though the rename may have taken effect. A
    // sidecar left behind is therefore only mentioned, canceling needs no message, and the rest is
    // shown as an error.
    if (result == Result::SidecarLeftBehind)
        displayMessageAndInformation(resultText(result), name);
    else if (result && result != Result::Cancelled)
        ioErrorNameRef(Text::ToRenameItem, result, item.name());
    return result.tookEffect();
}

bool setStringAndTell(VextalItem &item, const QString &text, StringType::Code type)
{
    if (waitsForUpdate(item, textEdit, {text, int(type)}))
        return true;
    EditedItems::Attempt attempt(item.shared_from_this(), textEdit, {text, int(type)});
    ItemChange comment; // people can undo it
    comment.comment = text;
    // Only comments go through changeItem. The other types are set directly on the item.
    const Result result =
        type == StringType::Comment ? changeItem(item, comment) : item.setString(text, type);
    if (result.tookEffect())
        attempt.settle();
    if (!result)
        return true;
    // The catalog may have been locked while people typed.
    const bool isLocked = result == Result::Failed && !item.isEditable();
    // If nothing was written, the message gets the typed text as well, so that it isn't lost. A
    // result can also report a problem after the text was written; then people are informed, and
    // the function still returns true.
    if (!result.tookEffect())
        tellUnsavedText(
            Text::ToWriteMetadata, isLocked ? Result(Result::FileLocked) : result, item.name(), text);
    else
        displayMessageAndInformation(resultText(result), item.name());
    return result.tookEffect();
}
