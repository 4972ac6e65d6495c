/*
 * Shows the library in a dialog and returns the catalogs that people select there. The dialog
 * gives its VXSourceViewController a root of its own, sets the options, loads the list into a
 * frame and then restores open folders and selection. displayCatSelection() runs it and turns the
 * selection into a list of catalogs.
 */
#include "browser/sourcelist/catalogselector.h"

#include "browser/sourcelist/sourcelist.texts.h"
#include "catalog/items/vextalitem.h"
#include "controls/dialogs/dialogparts.h"
#include "core/text/common.texts.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QFrame>
#include <QLabel>
#include <QPushButton>

namespace {
// A root whose only child is the top catalog folder, which is why no albums or smart folders
// appear in the list. It must be owned by a shared_ptr, because loadSubNodes() calls
// shared_from_this().
class LibraryRoot : public VextalItem {
public:
    LibraryRoot()
        : VextalItem(itemCreateMetaItem(ItemClass::SourceListRoot)->token())
    {
    }

protected:
    std::optional<ItemList> loadSubNodes() override
    {
        return ItemList{itemWithCatalogFolder(0, shared_from_this())};
    }
};
}

static constexpr auto ownOpenFolders = "VXCatSelectorController";

VXCatSelectorController::VXCatSelectorController(QWidget *window, const CatalogChoice &choice)
    : QDialog(window)
    , m_root(std::make_shared<LibraryRoot>())
{
    setWindowModality(Qt::WindowModal);
    setWindowTitle(Text::SelectCatalogs());
    auto *prompt = new QLabel(choice.prompt.isNull() ? Text::SelectCatalogsPrompt() : choice.prompt);
    prompt->setTextFormat(Qt::PlainText);
    prompt->setWordWrap(true);
    auto *frame = new QFrame;
    frame->setFrameShape(QFrame::StyledPanel);
    (new QVBoxLayout(frame))->setContentsMargins(1, 1, 1, 1);

    auto *buttons = new QDialogButtonBox;
    addAcceptAndCancel(buttons, *this, Text::OK());
    auto *bottom = new QHBoxLayout;
    if (choice.canSelectMultipleCatalogs) {
        const auto add = [&](TextID title, void (VXSourceViewController::*select)()) {
            auto *button = new QPushButton(title());
            // Keeps Return for the OK button, even when the focus is on this one.
            button->setAutoDefault(false);
            connect(button, &QPushButton::clicked, this, [this, select] { (m_source.*select)(); });
            bottom->addWidget(button);
        };
        add(Text::SelectAll, &VXSourceViewController::selectAll);
        add(Text::SelectNone, &VXSourceViewController::selectNone);
    }
    bottom->addWidget(buttons, 1);

    QVBoxLayout *column = windowColumn(this);
    column->addWidget(prompt);
    column->addWidget(frame, 1);
    column->addLayout(bottom);
    resize(460, 480);

    const bool remembersFolders = !choice.savedOpenFolderPrefKey.isEmpty();
    // The options and the key for the open folders are set before the list is loaded and filled.
    m_source.setCanSelectCatFolders(choice.canSelectFolders);
    m_source.setCanSelectMultipleItems(choice.canSelectMultipleCatalogs);
    m_source.setOpenFolderListPrefsKey(remembersFolders ? choice.savedOpenFolderPrefKey : ownOpenFolders);
    m_source.loadVXViewIntoView(frame, this);
    m_source.reloadData();
    // Callers without a key of their own share ownOpenFolders, and for them the library is opened
    // in any case.
    if (!remembersFolders)
        m_source.openLIBRARY();
    // Needs the items that reloadData() has brought in.
    m_source.revealAndSelectItems(choice.selected);
    m_source.makeFirstResponder();
}

VXCatSelectorController::~VXCatSelectorController()
{
    // The open folders have to be saved while the view still exists. This also happens after
    // Cancel.
    m_source.saveOpenFolderPaths();
    m_source.unloadVXView();
}

ItemList VXCatSelectorController::buildCatalogListFromSelection() const
{
    return VextalItem::catalogListFromItemList(m_source.getSelection());
}

std::optional<ItemList> CatalogSelectorWindow::displayCatSelection(
    QWidget *window, const CatalogChoice &choice)
{
    const auto dialog = std::make_unique<VXCatSelectorController>(window, choice);
    if (dialog->exec() != QDialog::Accepted)
        return {};
    return dialog->buildCatalogListFromSelection();
}
