/*
 * Edits texts that live only in the rows of a QListWidget. Each row also carries its last accepted
 * text, and m_told holds the list as last reported. Edits end in takeEdits(), which checks,
 * restores or removes rows; this, like removing and moving rows, leads to tellChange(), which
 * calls changed only if the texts differ from m_told.
 */
#include "controls/settings/textlisteditor.h"

#include "controls/settings/settings.texts.h"
#include "controls/settings/settingspane.h"
#include "controls/settings/settingswindow.h"
#include "controls/widgets/colorbutton.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QListWidget>

static constexpr int acceptedText = Qt::UserRole; // null until people have edited a new row

TextListEditor::TextListEditor(TextID heading, TextID note, const QString &newText, Order order)
    : m_list(new QListWidget)
{
    m_list->setAccessibleName(heading());
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->viewport()->setAutoFillBackground(false);
    // Queued, because takeEdits() may delete the row, and the view should be done with closing its
    // editor by then.
    connect(m_list->itemDelegate(), &QAbstractItemDelegate::closeEditor, this, &TextListEditor::takeEdits,
        Qt::QueuedConnection);

    QList<QWidget *> buttons;
    const auto addButton = [&](const char *icon, TextID name, const std::function<void()> &run) {
        auto *button = new KVColorButton(icon, name());
        connect(button, &KVColorButton::clicked, this, run);
        buttons << button;
    };
    addButton("ToolbarButtonPlus", Text::AddListEntry, [this, newText] { addNew(newText); });
    addButton("Minus", Text::RemoveListEntry, [this] {
        qDeleteAll(m_list->selectedItems());
        tellChange();
    });
    if (order == Order::ByPeople) {
        addButton("sort-up", Text::MoveListEntryUp, [this] { moveSelected(-1); });
        addButton("sort-down", Text::MoveListEntryDown, [this] { moveSelected(1); });
        m_list->setDragDropMode(QAbstractItemView::InternalMove);
        connect(m_list->model(), &QAbstractItemModel::rowsMoved, this, &TextListEditor::tellChange,
            Qt::QueuedConnection);
    }
    const auto enableButtons = [this, buttons] {
        // The first button adds a row and needs no selection, so it stays enabled.
        for (QWidget *button : buttons.sliced(1))
            button->setEnabled(!m_list->selectedItems().isEmpty());
    };
    connect(m_list, &QListWidget::itemSelectionChanged, this, enableButtons);
    enableButtons();

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(4);
    column->addWidget(settingsPane({{{heading, {{smallPrint(note())}, {m_list}}}}}), 1);
    column->addLayout(buttonLine(buttons, {}));
}

void TextListEditor::add(const QString &text)
{
    auto *row = new QListWidgetItem(text, m_list);
    // Without the drop flag a dragged row can land only between rows, not on top of one.
    row->setFlags((row->flags() | Qt::ItemIsEditable) & ~Qt::ItemIsDropEnabled);
    row->setSizeHint({0, fontMetrics().height() + 8});
    row->setData(acceptedText, text);
}

void TextListEditor::addNew(const QString &text)
{
    // An edit still open in another row is taken over first, before the new row joins the list.
    finishEditing();
    add(text);
    QListWidgetItem *row = m_list->item(m_list->count() - 1);
    // With no accepted text to return to, a new row whose text is rejected becomes empty, and
    // takeEdits() then deletes it.
    row->setData(acceptedText, {});
    m_list->setCurrentItem(row);
    m_list->setFocus();
    m_list->editItem(row);
}

void TextListEditor::setTexts(const QStringList &texts)
{
    m_list->clear();
    for (const QString &text : texts)
        add(text);
    // Texts set by the program count as told, so changed isn't called for them.
    m_told = texts;
}

QStringList TextListEditor::texts() const
{
    QStringList texts;
    for (int row = 0; row < m_list->count(); ++row)
        texts << m_list->item(row)->text();
    return texts;
}

QList<QLineEdit *> TextListEditor::openEditors() const
{
    QList<QLineEdit *> editors = m_list->findChildren<QLineEdit *>();
    // The view hides a closed editor and deletes it later, so hidden ones no longer count.
    editors.removeIf([](const QLineEdit *editor) { return editor->isHidden(); });
    return editors;
}

void TextListEditor::finishEditing()
{
    for (QLineEdit *editor : openEditors()) {
        // The commit must come first: it writes the typed text into the row, which closing alone
        // doesn't do.
        Q_EMIT m_list->itemDelegate()->commitData(editor);
        Q_EMIT m_list->itemDelegate()->closeEditor(editor);
    }
    // The connection to closeEditor is queued, so without this direct call the rows would still be
    // unchecked when the caller reads them.
    takeEdits();
}

void TextListEditor::takeEdits()
{
    // The queued call for one edit may arrive when the next row is already being edited. That row
    // must not be checked or deleted under its editor.
    if (!openEditors().isEmpty())
        return;
    // Goes upwards, so that deleting a row doesn't shift those still to be visited.
    for (int row = m_list->count() - 1; row >= 0; --row) {
        QListWidgetItem *item = m_list->item(row);
        const QString text = item->text(), before = item->data(acceptedText).toString();
        QStringList others = texts();
        // Removed by position, not by value: if another row has the same text, it stays in the
        // list and the function can reject the duplicate.
        others.removeAt(row);
        // If "Rome" was changed to "Oslo" and this is rejected, the row shows "Rome" again. An
        // empty text isn't checked, since its row is deleted below.
        if (text != before && !text.isEmpty() && accepts && !accepts(text, others))
            item->setText(before);
        item->setData(acceptedText, item->text());
        if (item->text().isEmpty())
            delete item;
    }
    tellChange();
}

void TextListEditor::moveSelected(int by)
{
    finishEditing();
    // Read after finishEditing(), which may have deleted rows.
    const int row = m_list->currentRow(), target = row + by;
    if (row < 0 || target < 0 || target >= m_list->count())
        return;
    // The target counts without the taken row: moving A in A, B, C by 1 leaves B, C, and inserting
    // at 1 gives B, A, C.
    m_list->insertItem(target, m_list->takeItem(row));
    m_list->setCurrentRow(target);
    tellChange();
}

void TextListEditor::tellChange()
{
    const QStringList now = texts();
    // m_told is updated before the call, so a function that comes back here with the same texts
    // isn't called again.
    if (std::exchange(m_told, now) != now && changed)
        changed();
}

QStringList TextListEditor::finishedTexts()
{
    finishEditing();
    return texts();
}
