/*
 * Edits a list of short texts in place. Whatever ends an edit leads to removeEmptyRows(), so a
 * text that people clear disappears. finishEditing() does this at once for an editor that is still
 * open, and must run before the rows are read or a new one is added; finishedTexts() and the plus
 * button both call it first.
 */
#include "app/settings/textlisteditor.h"

#include "app/settings/settings.texts.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/colorbutton.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QListWidget>

TextListEditor::TextListEditor(TextID heading, TextID note, const QString &newText)
    : m_list(new QListWidget)
{
    m_list->setAccessibleName(heading());
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->viewport()->setAutoFillBackground(false);
    // Queued, so that rows are deleted only after the view has finished closing the editor, not
    // while it is still working with the item.
    connect(m_list->itemDelegate(), &QAbstractItemDelegate::closeEditor, this,
        &TextListEditor::removeEmptyRows, Qt::QueuedConnection);

    auto *plus = new KVColorButton("ToolbarButtonPlus", Text::AddListEntry());
    connect(plus, &KVColorButton::clicked, this, [this, newText] {
        finishEditing();
        // newText must not be empty. finishEditing() may have queued another removeEmptyRows(),
        // which runs after this function and would delete the new row while people edit it.
        add(newText);
        m_list->setCurrentRow(m_list->count() - 1);
        m_list->setFocus();
        m_list->editItem(m_list->currentItem());
    });
    auto *minus = new KVColorButton("Minus", Text::RemoveListEntry());
    minus->setEnabled(false);
    // Deleting an item also takes it out of its list.
    connect(minus, &KVColorButton::clicked, this, [this] { qDeleteAll(m_list->selectedItems()); });
    connect(m_list, &QListWidget::itemSelectionChanged, minus,
        [this, minus] { minus->setEnabled(!m_list->selectedItems().isEmpty()); });

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(4);
    column->addWidget(settingsPane({{{heading, {{smallPrint(note())}, {m_list}}}}}), 1);
    column->addLayout(buttonLine({sideBySide({plus, minus})}, {}));
}

void TextListEditor::add(const QString &text)
{
    // Passing the list to the constructor appends the row. Items aren't editable unless the flag
    // is set.
    auto *row = new QListWidgetItem(text, m_list);
    row->setFlags(row->flags() | Qt::ItemIsEditable);
    row->setSizeHint({0, fontMetrics().height() + 8});
}

void TextListEditor::setTexts(const QStringList &texts)
{
    m_list->clear();
    for (const QString &text : texts)
        add(text);
}

void TextListEditor::finishEditing()
{
    for (QLineEdit *editor : m_list->findChildren<QLineEdit *>()) {
        // The view hides an editor when it closes it and deletes it later, so findChildren() can
        // still find old ones.
        if (editor->isHidden())
            continue;
        // Commit first: closing alone would drop the typed text.
        Q_EMIT m_list->itemDelegate()->commitData(editor);
        Q_EMIT m_list->itemDelegate()->closeEditor(editor);
    }
    // Called directly because the queued call would come too late for finishedTexts().
    removeEmptyRows();
}

void TextListEditor::removeEmptyRows()
{
    // Goes backwards so that a deletion doesn't shift the rows still to be checked.
    for (int row = m_list->count() - 1; row >= 0; --row) {
        if (m_list->item(row)->text().isEmpty())
            delete m_list->item(row);
    }
}

QStringList TextListEditor::finishedTexts()
{
    finishEditing();
    QStringList texts;
    for (int row = 0; row < m_list->count(); ++row)
        texts.append(m_list->item(row)->text());
    return texts;
}
