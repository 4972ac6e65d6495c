#pragma once

#include "catalog/items/asseen.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/toolwindow.h"
#include "core/base/latestjob.h"

class NewNames;
class QLabel;
class QLineEdit;
class QVBoxLayout;

// Asks for a template to rename files. The window isn't modal and stays open until people rename or cancel.
class TavRenamer : public ToolWindow {
public:
    TavRenamer();
    static TavRenamer &singleton();

    void tavRenameShowSettingsWindow(const ItemList &items);

protected:
    void databaseWillLoad() override { cancel(); }

private:
    void showItems(const ItemList &items);
    void updateExampleName();
    void renameButtonHit();
    void cancel();

    ItemList m_items;
    ItemsAsSeen m_seen;
    std::shared_ptr<NewNames> m_names; // used only by m_duplicates
    QVBoxLayout *const m_column;
    QWidget *m_heading = nullptr;
    QLineEdit *const m_template;
    QLineEdit *const m_startNumber;
    QLabel *const m_exampleName;
    QLabel *const m_duplicateWarning;
    QPushButton *m_rename;
    LatestJob m_example, m_duplicates;
};

std::span<const ItemCommand> renamingCommands();
