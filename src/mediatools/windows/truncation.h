#pragma once

#include "catalog/items/asseen.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/toolwindow.h"

class QCheckBox;
class QVBoxLayout;

// Asks before removing unused bytes at the end of JPEG files. The window isn't modal.
class TavTruncJPG : public ToolWindow {
public:
    TavTruncJPG();
    static void showTruncJPGForFiles(const ItemList &items);

protected:
    void databaseWillLoad() override { cancelAction(); }

private:
    void showGUIForItems(const ItemList &items);
    void truncAction();
    void cancelAction();

    ItemList m_items;
    ItemsAsSeen m_seen;
    QVBoxLayout *const m_column;
    QWidget *m_heading = nullptr;
    QCheckBox *const m_keepsDate;
};

std::span<const ItemCommand> truncationCommands();
