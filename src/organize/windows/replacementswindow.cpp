/*
 * Shows the text replacements in a table that people edit in place, with a field for the delimiter
 * below it. TextReplacements holds the stored list, and m_shown is a copy of what the table was
 * last filled with or changed to. An edited cell leads to rowWasEdited(), which checks the code,
 * stores the change and updates the copy. If a code is refused or storing fails, the table is
 * filled again from the stored list. Code that fills the table blocks its signals, because its own
 * changes would otherwise count as edits.
 */
#include "organize/windows/replacementswindow.h"

#include "controls/lists/tableheader.h"
#include "controls/look/colorview.h"
#include "controls/widgets/emptystate.h"
#include "controls/widgets/listbuttons.h"
#include "core/base/runloop.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "organize/windows/windows.texts.h"
#include "organize/words/wordprefs.h"
#include "organize/words/words.texts.h"

#include <QAction>
#include <QBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QStyledItemDelegate>
#include <QTableWidget>

namespace {
// For long texts: Return starts a new line, and Tab or a click elsewhere ends editing.
class LongTextDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        auto *editor = new QPlainTextEdit(parent);
        editor->setTabChangesFocus(true);
        return editor;
    }
    // The editor is six lines high, so near the lower edge it moves up to stay visible. In a view
    // of 200 pixels, an editor of 96 pixels for a row at 180 ends at 199 and starts at 104. If the
    // view is too low for it, the top edge stays visible.
    void updateEditorGeometry(
        QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &) const override
    {
        constexpr int lines = 6;
        QRect place = option.rect;
        place.setHeight(lines * option.fontMetrics.height());
        place.moveBottom(qMin(place.bottom(), editor->parentWidget()->height() - 1));
        place.moveTop(qMax(place.top(), 0));
        editor->setGeometry(place);
    }
};
}

enum Column { Code, Replacement, ColumnCount };
static constexpr int storedCodeRole = Qt::UserRole; // in the first cell; null in a new row

VXTextReplacementsController::VXTextReplacementsController()
    : ToolWindow(keys)
    , m_table(new QTableWidget(0, ColumnCount))
    , m_nothing(new EmptyStateView(m_table))
{
    setWindowTitle(Text::TextReplacements());
    m_table->setAccessibleName(Text::TextReplacements());
    m_table->setHorizontalHeader(new VXColorTableHeader);
    m_table->setHorizontalHeaderLabels({Text::ReplacementCode(), Text::ReplacementText()});
    m_table->setColumnWidth(Code, 16 * fontMetrics().horizontalAdvance('0'));
    m_table->verticalHeader()->hide();
    m_table->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 10);
    m_table->setFrameShape(QFrame::NoFrame);
    m_table->setShowGrid(false);
    m_table->setSelectionBehavior(QTableWidget::SelectRows);
    m_table->setTabKeyNavigation(false);
    m_table->setItemDelegateForColumn(Replacement, new LongTextDelegate(m_table));
    connect(m_table, &QTableWidget::cellChanged, this,
        // Runs later, because it may show a message.
        [this](int row) { RunLoop::after(0, this, [=, this] { rowWasEdited(row); }); });

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_table, 1);
    column->addWidget(KVColorView::horizontalLine());
    column->addWidget(options());
    resize(70 * fontMetrics().horizontalAdvance('0'), 22 * fontMetrics().height());
}

QWidget *VXTextReplacementsController::options()
{
    auto *title = new QLabel(Text::ReplacementDelimiter());
    auto *delimiter = new QLineEdit;
    title->setBuddy(delimiter);
    delimiter->setMaxLength(1);
    delimiter->setFixedWidth(4 * fontMetrics().horizontalAdvance('0'));
    delimiter->setAlignment(Qt::AlignCenter);
    Prefs::replacementDelimiter.follow(
        delimiter, [delimiter](const QString &text) { delimiter->setText(text); });
    // The field holds one character and refuses a second. Selecting the first after each edit lets
    // the next key replace it.
    connect(delimiter, &QLineEdit::textEdited, delimiter, [delimiter] { delimiter->selectAll(); });
    connect(delimiter, &QLineEdit::editingFinished, this, [=, this] {
        setDelimiter(delimiter->text());
        // Puts the delimiter in use back into the field, in case the new one was refused.
        delimiter->setText(TextReplacements::delimiter());
    });

    auto *bar = new KVColorView(&KVAppearance::secondaryBackgroundColor);
    auto *line = new QHBoxLayout(bar);
    line->setContentsMargins(10, 8, 10, 8);
    line->setSpacing(4);
    for (QWidget *button : addAndRemoveButtons(m_table, {Text::NewReplacement, [this] { addReplacement(); }},
             {Text::RemoveReplacement, [this] { removeReplacements(); }}))
        line->addWidget(button);
    line->addStretch(1);
    line->addWidget(title);
    line->addSpacing(4);
    line->addWidget(delimiter);
    return bar;
}

bool VXTextReplacementsController::event(QEvent *event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::WindowActivate)
        showTexts(); // someone else may have changed them
    return ToolWindow::event(event);
}

void VXTextReplacementsController::showTexts()
{
    TextReplacements &replacements = TextReplacements::singleton();
    const Result error = replacements.state();
    const TextReplacements::Texts texts = replacements.texts();
    // Comes before the comparison below, because an error may appear or go away while the texts
    // stay the same. A new row that isn't stored yet also counts, so the hint for an empty list
    // doesn't cover it.
    if (error)
        m_nothing->setState({"caution", Text::ReplacementsCannotBeRead(), resultText(error)});
    else if (texts.isEmpty() && m_table->rowCount() == 0)
        m_nothing->setState({"FileText", Text::NoReplacements(), Text::NoReplacementsAdvice()});
    else
        m_nothing->setState({});
    // Without this, each activation of the window would fill the table again and so discard an
    // open editor or a new row.
    if (texts == m_shown)
        return;
    m_shown = texts;
    const QSignalBlocker asStored(m_table);
    const int row = m_table->currentRow();
    m_table->setRowCount(0);
    for (const auto &[code, text] : texts.asKeyValueRange())
        addRow(code, text);
    // Keeps the row number if it can. With 3 rows left, row 5 becomes row 2, and in an empty table
    // the result is -1, which stands for no row.
    m_table->setCurrentCell(qMin(row, m_table->rowCount() - 1), Code);
}

void VXTextReplacementsController::addRow(const QString &code, const QString &text)
{
    const int row = m_table->rowCount();
    m_table->insertRow(row);
    auto *first = new QTableWidgetItem(code);
    // Remembers the code under which the text is stored, so that rowWasEdited() can find the entry
    // after people have changed the visible code.
    first->setData(storedCodeRole, code);
    m_table->setItem(row, Code, first);
    m_table->setItem(row, Replacement, new QTableWidgetItem(text));
}

// Adds the row only to the table. It is stored once rowWasEdited() finds a usable code in it.
void VXTextReplacementsController::addReplacement()
{
    {
        const QSignalBlocker notStoredYet(m_table);
        addRow({}, {});
    }
    m_nothing->setState({});
    m_table->setFocus();
    m_table->setCurrentCell(m_table->rowCount() - 1, Code);
    m_table->editItem(m_table->currentItem());
}

void VXTextReplacementsController::removeReplacements()
{
    // Uses the stored codes, because the visible ones may have been edited. A new row has none,
    // but it disappears when the table is filled again.
    QStringList codes;
    for (const QModelIndex &row : m_table->selectionModel()->selectedRows(Code))
        codes << row.data(storedCodeRole).toString();
    change([&](TextReplacements::Texts &texts) {
        for (const QString &code : codes)
            texts.remove(code);
    });
    showAsStored();
}

// Updates the row in place, so that it doesn't move and the other cell stays open for editing after Tab.
void VXTextReplacementsController::rowWasEdited(int row)
{
    if (row >= m_table->rowCount())
        return; // someone else has changed the file meanwhile
    const QString old = m_table->item(row, Code)->data(storedCodeRole).toString();
    // Spaces around a code are cut off, so " brb " becomes "brb", but the text stays as typed.
    const QString code = m_table->item(row, Code)->text().trimmed();
    const QString text = m_table->item(row, Replacement)->text();
    if (code.isEmpty() && old.isEmpty())
        return; // people typed the text first, so wait for the code
    // A row may keep its own code. The code of another row is refused, because insert() would
    // replace the text stored there.
    const bool isTaken = code != old && m_shown.contains(code);
    if (isTaken || !TextReplacements::canBeCode(code)) {
        displayMessage(isTaken ? Text::CodeIsTaken(code) : Text::CodeCannotBe(TextReplacements::delimiter()));
        return showAsStored();
    }
    // Removing the old code first makes renaming work. If "brb" becomes "bbl", the entry for "brb"
    // goes and the text is stored under "bbl".
    const auto edit = [&](TextReplacements::Texts &texts) {
        texts.remove(old);
        texts.insert(code, text);
    };
    if (!change(edit))
        return showAsStored();
    // Makes the same change to the copy, so that showTexts() finds no difference and leaves the
    // table alone. If the stored list has other changes too, it fills the table again.
    edit(m_shown);
    const QSignalBlocker asStored(m_table);
    m_table->item(row, Code)->setText(code);
    // The next edit of this row must replace the entry under its new code.
    m_table->item(row, Code)->setData(storedCodeRole, code);
    showTexts();
}

// Tells people about an error itself, so callers only have to restore the table if this returns
// false.
bool VXTextReplacementsController::change(const std::function<void(TextReplacements::Texts &)> &edit)
{
    const Result error = TextReplacements::singleton().change(edit);
    if (error)
        ioErrorNameRef(Text::ToSaveList, error, Text::TextReplacements());
    return !error;
}

void VXTextReplacementsController::showAsStored()
{
    m_shown = {{QString(), QString()}}; // differs from any stored list, so showTexts() fills the table again
    showTexts();
}

void VXTextReplacementsController::setDelimiter(const QString &text)
{
    // Editing can end without a change, and then there is nothing to check or store.
    if (text == TextReplacements::delimiter())
        return;
    if (TextReplacements::canBeDelimiter(text, TextReplacements::singleton().texts()))
        Prefs::replacementDelimiter.set(text);
    else
        displayMessage(Text::DelimiterCannotBe());
}
