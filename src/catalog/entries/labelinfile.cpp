/*
 * Puts a label into the item's flags and, in the same edit, notes in its details which label the
 * file itself still has.
 */
#include "catalog/entries/labelinfile.h"

#include "catalog/entries/itemeditor.h"

static int rememberLabel(ItemDetails &details, int label, const std::optional<QString> &written)
{
    const QString former = details.text(LabelInFile::name);
    QString name = written.value_or(former);
    if (name == "None")
        name.clear();
    const quint64 before = details.number(ItemDetail::MoreFlags);
    // If label 0 comes without a written name and "Red" is stored, the file still has "Red", so
    // the bit is set. Writing "None" empties the name and clears it.
    const bool isRemoved = label == 0 && !name.isEmpty();
    const quint64 flags = isRemoved ? before | LabelInFile::wasRemoved : before & ~LabelInFile::wasRemoved;
    const int error = name == former ? int(Result::Ok) : details.setText(LabelInFile::name, name);
    return error || flags == before ? error : details.setNumber(ItemDetail::MoreFlags, flags);
}

Result setItemLabel(quint32 catalog, quint32 item, int label, const std::optional<QString> &written)
{
    const quint32 bits = quint32(label) << ItemFlag::LabelShift;
    // A larger number would spill into the flags beside the label's bits.
    if (label < 0 || quint32(label) > ItemFlag::Label >> ItemFlag::LabelShift)
        return Result::Failed;
    return editItemForPeople(catalog, item, [&](ItemEditor &editor) {
        editor.record.flags = (editor.record.flags & ~ItemFlag::Label) | bits;
        return editor.editDetails(
            [&](ItemDetails &details) { return rememberLabel(details, label, written); });
    });
}
