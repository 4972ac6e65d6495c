/*
 * Offers a command that removes unused bytes at the end of JPEG files, and the window that asks
 * first. The command passes on the items that canBeTruncated() accepts; showGUIForItems() keeps
 * copies of them with a record of their state, and truncAction() continues only if that record
 * still holds. The window is created once and used again, so cancelAction() clears both as it
 * hides it.
 */
#include "mediatools/windows/truncation.h"

#include "catalog/items/filefinder.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/look/itemicons.h"
#include "core/feedback/alerts.h"
#include "core/text/textformats.h"
#include "mediatools/truncation/jpegtruncation.h"
#include "mediatools/windows/truncation.texts.h"

#include <QCheckBox>
#include <QPushButton>

TavTruncJPG::TavTruncJPG()
    : ToolWindow({"truncationFrame"})
    , m_column(windowColumn(this))
    , m_keepsDate(new QCheckBox(Text::KeepModificationDate()))
{
    setWindowTitle(Text::TruncateJpegs());
    auto *buttons = new QDialogButtonBox;
    setDialogButtons(buttons->addButton(Text::RemoveUnusedBytes(), QDialogButtonBox::AcceptRole),
        addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole));
    m_column->setSizeConstraint(QLayout::SetFixedSize);
    m_column->addWidget(m_keepsDate);
    m_column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &TavTruncJPG::truncAction);
    connect(buttons, &QDialogButtonBox::rejected, this, &TavTruncJPG::cancelAction);
}

void TavTruncJPG::showTruncJPGForFiles(const ItemList &items)
{
    static auto *const window = new TavTruncJPG;
    window->showGUIForItems(items);
}

void TavTruncJPG::showGUIForItems(const ItemList &items)
{
    m_items = VextalItem::deepCopyNoXMPOf(items);
    if (m_items.isEmpty())
        return;
    // Recorded when the window opens: it isn't modal, so the items can change before people
    // answer.
    m_seen = asSeen(m_items);
    replaceHeading(m_column, m_heading,
        dialogHeading(iconForItem(*m_items.first()), VextalItem::displayNameFromArray(m_items),
            Text::TruncationNote()));
    showGUI();
}

void TavTruncJPG::truncAction()
{
    // Copied first, because cancelAction() empties both members. Calling it here also hides the
    // window before the files are changed.
    const ItemList items = m_items;
    const ItemsAsSeen seen = m_seen;
    cancelAction();
    if (items.isEmpty() || !seen.stillHold())
        return;
    const TruncatedJpegs done = truncateJpegs(items, m_keepsDate->isChecked());
    // If no bytes were freed and `wereAllDone` is false, this method shows no message.
    if (done.freedBytes)
        displayMessage(Text::DiskSpaceFreed(PMRStringMakeSizeWithByteCountString(done.freedBytes)));
    else if (done.wereAllDone)
        displayMessage(Text::NoUnusedBytes());
}

void TavTruncJPG::cancelAction()
{
    hide();
    m_items.clear();
    m_seen = {};
}

static bool canBeTruncated(const VextalItem &item)
{
    return isJpegFile(item) && !item.fileIsInsideArchive() && hasFileToRead(item);
}

static bool takesChanges(const VextalItem &item)
{
    return item.isEditable();
}

static void truncateFiles(const ItemRequest &request)
{
    // One suitable item is enough for the command, so the selection can contain others, which are
    // left out here.
    TavTruncJPG::showTruncJPGForFiles(thoseThat(canBeTruncated, request.items));
}

std::span<const ItemCommand> truncationCommands()
{
    static const ItemCommand rows[] = {
        {"truncateJPG", Text::MenuTruncateJpegs, MenuPlace(Text::MenuConvert), any<canBeTruncated>,
            truncateFiles, any<takesChanges>},
    };
    return rows;
}
