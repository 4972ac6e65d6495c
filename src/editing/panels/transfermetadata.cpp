/*
 * Lets people copy or move the value of one field to another for a number of items. The dialog
 * offers the fields of m_fields in two menus, and once it is accepted, transfer() works on the
 * items with the chosen pair. It first brings the catalog up to date if a text will be extended,
 * then fills the target, and clears the source in the same write or in a second pass. Checks
 * between these steps stop it if the items no longer are as they were at the start.
 */
#include "editing/panels/transfermetadata.h"

#include "catalog/changes/itemjob.h"
#include "catalog/changes/leftoutmedia.h"
#include "catalog/items/asseen.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/update/metadataupdater.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/dialogs/dialogs.texts.h"
#include "controls/dialogs/itemdialog.h"
#include "editing/panels/panelparts.h"
#include "editing/panels/panels.texts.h"
#include "editing/panels/valueeditors.h"
#include "typing/typing.texts.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QPushButton>

TavTransferMetadataController::TavTransferMetadataController(const ItemList &items, const QString &source)
    : QDialog(QApplication::activeWindow())
    , m_source(new QComboBox)
    , m_target(new QComboBox)
    , m_appends(new QCheckBox(Text::AppendToTarget()))
    , m_moves(new QCheckBox(Text::EmptySource()))
{
    setWindowTitle(Text::TransferTitle());
    // Each menu entry carries its index in m_fields, because the rows of the two menus differ. If
    // field 0 is the name, which can't be a target, field 1 is in row 0 of the target menu.
    for (int index = 0; index < m_fields.size(); ++index) {
        const TransferField &field = m_fields[index];
        m_source->addItem(field.title(), index);
        if (field.canBeTarget())
            m_target->addItem(field.title(), index);
        if (field.name() == source)
            m_source->setCurrentIndex(index);
    }
    // The first entry added to a menu is selected automatically. This takes it back, so that
    // people have to choose a target themselves.
    m_target->setCurrentIndex(-1);
    m_target->setPlaceholderText(Text::ChooseTarget());

    QFormLayout *form = valueForm();
    addValueRow(form, Text::TransferFrom(), m_source);
    addValueRow(form, Text::TransferTo(), m_target);
    form->addRow({}, m_appends);
    form->addRow({}, m_moves);
    QVBoxLayout *column = windowColumn(this);
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addLayout(headingOf(items, Text::TransferNote()));
    column->addLayout(form);
    QPushButton *accept = addDialogButtons(*this, column, Text::Transfer());

    const auto validate = [=, this] {
        const bool hasBoth = m_source->currentIndex() >= 0 && m_target->currentIndex() >= 0;
        // Compares the stored indexes, since equal rows can mean different fields. Moving is
        // disabled for the name, because it can't be emptied.
        accept->setEnabled(hasBoth && m_source->currentData() != m_target->currentData());
        m_moves->setEnabled(chosen(m_source).canBeTarget());
    };
    connect(m_source, &QComboBox::currentIndexChanged, this, validate);
    connect(m_target, &QComboBox::currentIndexChanged, this, validate);
    // Sets the initial state: without a target, the dialog can't be accepted yet.
    validate();
    (source.isNull() ? m_source : m_target)->setFocus();
}

const TransferField &TavTransferMetadataController::chosen(const QComboBox *menu) const
{
    // Without a selection, the data is invalid and toInt() returns 0, so this falls back to the
    // first field.
    return m_fields[menu->currentData().toInt()];
}

// Reads changes by other programs from the files into the catalog. Returns true if this succeeded for all
// items. Otherwise, people have seen the reason or pressed Stop.
static bool readFilesAgain(const ItemList &items)
{
    const ItemJob job = {.title = Text::UpdatingMetadata,
        .operation = Text::ToUpdateMetadata,
        .files = ItemJob::Files::Changed,
        .notification = Notify::MetadataChanged};
    return runOnFiles(thoseThat(VXMetadataUpdater::canUpdateItem, items), job, VXMetadataUpdater::workFor);
}

// Changes both fields in a single write, so that either both change or neither. Tags and comments need
// separate writes. In that case, clears the source only after the target has its value.
void TavTransferMetadataController::transfer(const ItemList &items) const
{
    const TransferField &source = chosen(m_source), &target = chosen(m_target);
    // The box may still be checked from an earlier source while it is disabled, so both are
    // tested.
    const bool replaces = !m_appends->isChecked(), moves = m_moves->isEnabled() && m_moves->isChecked();
    const bool inOneWrite = !source.liesBesideMetadata() && !target.liesBesideMetadata();
    const ItemChangeJob job = {Text::WritingMetadata, Text::ToWriteMetadata};
    // Must be taken before the files are read and written, because the later checks compare with
    // this state.
    const ItemsAsSeen seen = asSeen(items);
    // Appending writes the whole text again, so an outdated text from the catalog would overwrite
    // what another program has stored. Lists only add and remove entries, and replacing doesn't
    // use the old text.
    const bool addsToText = !replaces && target.isWrittenWhole() && !target.liesBesideMetadata();
    if (addsToText && (!readFilesAgain(items) || !seen.stillHold()))
        return;
    const auto takesValue = [&](const VextalItem &item) {
        return target.liesBesideMetadata() || item.canXMP();
    };
    // Items without a value count as accepted, so that people are told only about those whose
    // value couldn't be transferred.
    const LeftOutMedia others(
        [&](const VextalItem &item) { return takesValue(item) || source.value(item).isEmpty(); }, items);
    const auto fill = [&](const VextalItem &item) {
        ItemChange change;
        const QStringList value = source.value(item), former = target.value(item);
        // An empty change leaves the item as it is. An empty source therefore doesn't clear the
        // target, even when replacing.
        if (value.isEmpty() || !takesValue(item))
            return change;
        target.put(target.combined(former, source.valueFor(target, item), replaces), former, change);
        // The source's own value is passed as the former one, so every entry that was copied is
        // removed from a list.
        if (moves && inOneWrite)
            source.put({}, value, change);
        return change;
    };
    std::ignore = changeItems(items, job, fill); // errors were already shown
    others.tell();
    if (!moves || inOneWrite || !seen.stillHold())
        return;
    // Reads both fields again and clears the source only where the target has the value. An item
    // whose first write failed keeps its source.
    changeItems(items, job, [&](const VextalItem &item) {
        ItemChange change;
        const QStringList value = source.value(item);
        if (!value.isEmpty() && target.holds(item, source.valueFor(target, item)))
            source.put({}, value, change);
        return change;
    });
}

void TavTransferMetadataController::showTransferMetadataGuiForItems(
    const ItemList &items, const QString &selectSource)
{
    if (items.isEmpty())
        return;
    TavTransferMetadataController dialog(items, selectSource);
    // The dialog object outlives its window, so transfer() can still read the menus and boxes.
    if (askAbout(items, dialog))
        dialog.transfer(items);
}
