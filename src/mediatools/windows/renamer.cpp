#include "mediatools/windows/renamer.h"

#include "catalog/items/selectedfiles.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "controls/dialogs/dialogparts.h"
#include "controls/fields/fields.texts.h"
#include "controls/fields/namevariablemenu.h"
#include "controls/fields/numbervalidators.h"
#include "controls/look/itemicons.h"
#include "controls/settings/settingspane.h"
#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "core/text/common.texts.h"
#include "mediatools/renaming/batchrename.h"
#include "mediatools/renaming/newnames.h"
#include "mediatools/windows/renamer.texts.h"

#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

TavRenamer::TavRenamer()
    : ToolWindow({"renamerFrame"})
    , m_column(windowColumn(this))
    , m_template(new QLineEdit)
    , m_startNumber(new QLineEdit("1"))
    , m_exampleName(new ElidedLabel)
    , m_duplicateWarning(new QLabel)
{
    constexpr int templateWidth = 44, numberWidth = 10; // in characters
    auto *variables = new VXPopupButton("gear", Text::InsertVariable());
    setupVariableMenu(*variables, NameVariable::Id3, *m_template);
    m_template->setAccessibleName(Text::NameTemplateTitle());
    m_template->setMinimumWidth(templateWidth * fontMetrics().horizontalAdvance('0'));
    m_startNumber->setAccessibleName(Text::FirstNumber());
    m_startNumber->setValidator(new VXNumberFormatter(m_startNumber));
    m_startNumber->setFixedWidth(numberWidth * fontMetrics().horizontalAdvance('0'));
    m_exampleName->setAccessibleName(Text::ExampleName());
    m_exampleName->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    QFormLayout *form = windowForm();
    form->addRow(Text::NameTemplateTitle.withColon(), sideBySide({m_template, variables}));
    form->addRow(Text::FirstNumber.withColon(), m_startNumber);
    form->addRow(Text::ExampleName.withColon(), m_exampleName);
    form->addRow(QString(), m_duplicateWarning);
    auto *buttons = new QDialogButtonBox;
    m_rename = buttons->addButton(Text::Rename(), QDialogButtonBox::AcceptRole);
    setDialogButtons(m_rename, addDialogButton(buttons, Text::Cancel, QDialogButtonBox::RejectRole));
    m_column->setSizeConstraint(QLayout::SetFixedSize);
    m_column->addLayout(form);
    m_column->addWidget(buttons);

    connect(buttons, &QDialogButtonBox::accepted, this, &TavRenamer::renameButtonHit);
    connect(buttons, &QDialogButtonBox::rejected, this, &TavRenamer::cancel);
    for (QLineEdit *field : {m_template, m_startNumber})
        connect(field, &QLineEdit::textChanged, this, &TavRenamer::updateExampleName);
}

TavRenamer &TavRenamer::singleton()
{
    static auto *const renamer = new TavRenamer;
    return *renamer;
}

void TavRenamer::tavRenameShowSettingsWindow(const ItemList &items)
{
    m_items = VextalItem::deepCopyNoXMPOf(items);
    if (m_items.isEmpty())
        return;
    m_seen = asSeen(m_items);
    const ItemList files = eachFileOnce(m_items);
    m_names = std::make_shared<NewNames>(files);
    setWindowTitle(files.size() == 1 ? Text::Rename() : Text::RenameItems(files.size()));
    showItems(files);
    updateExampleName();
    showGUI();
    m_template->setFocus();
    m_template->end(false);
}

void TavRenamer::showItems(const ItemList &items)
{
    const bool areInArchives =
        std::ranges::all_of(items, [](const ItemRef &item) { return item->fileIsInsideArchive(); });
    replaceHeading(m_column, m_heading,
        dialogHeading(iconForItem(*items.first()), VextalItem::displayNameFromArray(items),
            areInArchives ? Text::RenamesOnlyInCatalog() : Text::RenameNote()));
}

// Runs on worker threads, because there may be many items, and some values must be read from files.
void TavRenamer::updateExampleName()
{
    const QString nameTemplate = m_template->text(), startNumber = m_startNumber->text();
    m_rename->setEnabled(!nameTemplate.isEmpty());
    if (nameTemplate.isEmpty() || m_items.isEmpty()) {
        m_example.stop();
        m_duplicates.stop();
        m_exampleName->clear();
        return m_duplicateWarning->clear();
    }
    m_example.start([=, this, item = m_items.first()](const LatestJob::IsWanted &) -> LatestJob::Answer {
        const QString name = NameTemplate(nameTemplate).newItemName(*item, 0, startNumber);
        return [this, name] { m_exampleName->setText(name); };
    });
    m_duplicates.start([=, this, names = m_names](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        const bool areThere = names->willCreateDuplicates(nameTemplate, startNumber, isWanted);
        return [this, areThere] {
            m_duplicateWarning->setText(areThere ? Text::NamesAreNotUnique() : QString());
        };
    });
}

void TavRenamer::renameButtonHit()
{
    if (m_template->text().isEmpty() || m_items.isEmpty())
        return;
    const ItemList items = m_items;
    const ItemsAsSeen seen = m_seen;
    cancel();
    if (seen.stillHold())
        renameInBatch(items, m_template->text(), m_startNumber->text());
}

void TavRenamer::cancel()
{
    hide();
    m_example.stop();
    m_duplicates.stop();
    m_items.clear();
    m_names.reset();
    m_seen = {};
}

static bool takesNewName(const VextalItem &item)
{
    return canBeRenamedInBatch(item) && item.isEditable();
}

static void renameFiles(const ItemRequest &request)
{
    ItemList items;
    std::ranges::copy_if(request.items, std::back_inserter(items),
        [](const ItemRef &item) { return canBeRenamedInBatch(*item); });
    TavRenamer::singleton().tavRenameShowSettingsWindow(items);
}

std::span<const ItemCommand> renamingCommands()
{
    static const ItemCommand rows[] = {
        {"renameFiles", Text::MenuRenameFiles, MenuPart::Editing, any<canBeRenamedInBatch>, renameFiles,
            any<takesNewName>},
    };
    return rows;
}
