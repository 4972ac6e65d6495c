/*
 * Builds one condition from three linked controls: the field decides which comparisons are
 * offered, and the comparison decides which input takes the value. A change runs down this chain,
 * from fillComparisons() to setInput(), and calls controlsChanged if another input appears. Inputs
 * are made when first needed and then kept in m_inputs. A stored condition that queryComparison()
 * doesn't find goes into m_unlisted instead, and addTo() hands it back as it was.
 */
#include "search/windows/queryeditorrow.h"

#include "controls/widgets/colorbutton.h"
#include "controls/widgets/elidedlabel.h"
#include "controls/widgets/wraplayout.h"
#include "search/windows/inputparts.h"
#include "search/windows/query.texts.h"
#include "search/windows/queryvocabulary.h"

#include <QAbstractItemView>
#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>

// Without a limit on the needed width, so the menu asks for enough room for its whole current
// text. Also remembers whether a choice came from the open menu.
class KVQueryEditorRow::PopUp : public ConditionPopUp {
public:
    PopUp(const QString &name, int usualWidth)
        : ConditionPopUp(name, usualWidth, QWIDGETSIZE_MAX)
    {
        setToolTip(name);
    }
    void hidePopup() override
    {
        // Must be read before the menu closes. Qt closes it before it sends activated(), so the
        // handlers there can use this.
        wasOpen = view()->isVisible();
        QComboBox::hidePopup();
    }

    bool wasOpen = false; // for the choice just made
};

// Usually has the same width in every row, like the menus, so that the rows line up.
class KVQueryEditorRow::ValueArea : public QWidget {
public:
    QSize sizeHint() const override { return minimumSizeHint(); }
    QSize minimumSizeHint() const override
    {
        constexpr int usualWidth = 220;
        // Grows beyond the usual width if the input, unit and buttons need more.
        return QWidget::minimumSizeHint().expandedTo({usualWidth, 0});
    }
};

KVQueryEditorRow::KVQueryEditorRow()
    : m_line(new WrapLayout(this))
    , m_add(new KVColorButton("ToolbarButtonPlus", Text::AddCondition()))
    , m_remove(new KVColorButton("Minus", Text::RemoveCondition()))
{
    constexpr int fieldWidth = 160, comparisonWidth = 240;
    m_line->setContentsMargins(12, 3, 8, 3);
    m_line->setSpacing(8);
    m_fields = new PopUp(Text::EditorField(), fieldWidth);
    m_comparisons = new PopUp(Text::EditorComparison(), comparisonWidth);
    m_value = new ValueArea;
    m_value->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    m_unit = new QLabel;
    auto *buttons = new QWidget;
    auto *buttonRow = new QHBoxLayout(buttons);
    buttonRow->setContentsMargins({});
    buttonRow->setSpacing(0);
    buttonRow->addWidget(m_remove);
    buttonRow->addWidget(m_add);
    auto *value = new QHBoxLayout(m_value);
    value->setContentsMargins({});
    value->setSpacing(4);
    value->addWidget(m_unit);
    // Takes the free width, so that the buttons stay at the right end after a narrow input.
    value->addStretch();
    value->addWidget(buttons);
    for (QWidget *control :
        {static_cast<QWidget *>(m_fields), static_cast<QWidget *>(m_comparisons), m_value})
        m_line->addWidget(control);

    // addRow and removeRow are looked up at the click. The owner must have set them by then, as
    // KVQueryEditorView::insertRow() does.
    connect(m_add, &QToolButton::clicked, this, [this] { addRow(); });
    connect(m_remove, &QToolButton::clicked, this, [this] { removeRow(); });
    connect(m_fields, &QComboBox::activated, this, [this] {
        fillComparisons();
        // Resets the flag, so that a later change with the arrow keys isn't taken for a choice
        // from the open menu.
        chosen(std::exchange(m_fields->wasOpen, false));
    });
    connect(m_comparisons, &QComboBox::activated, this, [this] {
        setInput();
        chosen(std::exchange(m_comparisons->wasOpen, false));
    });
    // Must come last, because choosing a field also makes the input, which needs m_value with its
    // layout and m_unit.
    fillFields();
    setFirstMenuTo(FindKind::AnyText);
}

KVQueryEditorRow::KVQueryEditorRow(const findQueryRow &stored)
    : KVQueryEditorRow()
{
    if (queryComparison(stored.kind, stored.comparison)) {
        // The order matters: the field fills the second menu, and the comparison chosen there
        // decides which input gets the value.
        setFirstMenuTo(stored.kind);
        setSecondMenuTo(stored.comparison);
        m_input->setValue(stored);
        return;
    }
    // The first constructor has already made the usual controls, so they are hidden behind a
    // description. The buttons stay, so that the condition can still be removed.
    m_unlisted = stored;
    m_fields->hide();
    m_comparisons->hide();
    m_input->hide();
    auto *description = new ElidedLabel;
    description->setText(describeUnlistedRow(stored));
    static_cast<QHBoxLayout *>(m_value->layout())->insertWidget(0, description, 1);
}

// An entry without a title stands for a separator. The code is kept as the item's data, so
// separators may shift the indexes.
static void addEntry(QComboBox *popUp, TextID title, quint16 code)
{
    if (title)
        popUp->addItem(title(), code);
    else
        popUp->insertSeparator(popUp->count());
}

void KVQueryEditorRow::fillFields()
{
    for (const QueryField &field : queryFields())
        addEntry(m_fields, field.title, field.kind);
}

quint16 KVQueryEditorRow::kind() const
{
    return quint16(m_fields->currentData().toUInt());
}

quint16 KVQueryEditorRow::comparison() const
{
    return quint16(m_comparisons->currentData().toUInt());
}

void KVQueryEditorRow::setFirstMenuTo(quint16 kind)
{
    m_fields->setCurrentIndex(m_fields->findData(kind));
    fillComparisons();
}

void KVQueryEditorRow::setSecondMenuTo(quint16 comparison)
{
    m_comparisons->setCurrentIndex(m_comparisons->findData(comparison));
    setInput();
}

// Starts again with the first comparison of the field, which becomes current when it's added to
// the empty menu. Nothing reacts to the changes in between, because only activated() is connected.
void KVQueryEditorRow::fillComparisons()
{
    m_comparisons->clear();
    for (const QueryComparison &comparison : queryField(kind())->comparisons)
        addEntry(m_comparisons, comparison.title, comparison.code);
    setInput();
}

void KVQueryEditorRow::setInput()
{
    const QueryComparison *compared = queryComparison(kind(), comparison());
    m_unit->setText(compared->unit());
    m_unit->setVisible(bool(compared->unit));
    // The key is the function that makes the input. Comparisons with the same function therefore
    // share one input and its value.
    QueryInput *&input = m_inputs[compared->input];
    // Keeps the value and the focus, and the Tab order needs no update.
    if (m_input && m_input == input)
        return;
    if (!input) {
        input = compared->input();
        // Goes before the unit. An input that can't use more width gets no stretch factor and
        // leaves the room to the stretch before the buttons.
        static_cast<QHBoxLayout *>(m_value->layout())
            ->insertWidget(0, input, input->layout()->expandingDirections() & Qt::Horizontal ? 1 : 0);
    }
    if (m_input)
        m_input->hide();
    m_input = input;
    m_input->show();
    if (controlsChanged)
        controlsChanged();
}

// When people use the arrow keys to go through the menu, the focus stays there.
void KVQueryEditorRow::chosen(bool withFieldOpen)
{
    // Inputs without a focus proxy, such as a plain menu of choices, don't take the focus.
    if (withFieldOpen && m_input->focusProxy())
        m_input->setFocus();
}

void KVQueryEditorRow::addTo(findQueryRecord &query) const
{
    // Inputs add their condition themselves. An unlisted one is copied directly, so the limit must
    // be checked here.
    if (!m_unlisted)
        m_input->addTo(query, kind(), comparison());
    else if (query.rows.size() < findQueryRecord::mostRows)
        query.rows.push_back(*m_unlisted);
}

void KVQueryEditorRow::compareLike(const KVQueryEditorRow &other)
{
    // There is no field or comparison to copy, so a new row stays at "Any text".
    if (other.m_unlisted)
        return;
    setFirstMenuTo(other.kind());
    setSecondMenuTo(other.comparison());
}

void KVQueryEditorRow::setButtonStates(bool canAdd, bool canRemove)
{
    m_add->setEnabled(canAdd);
    m_remove->setEnabled(canRemove);
}

// For an unlisted condition, the menus and the input are hidden, which leaves the buttons.
void KVQueryEditorRow::makeFirstResponder()
{
    if (m_unlisted)
        m_remove->setFocus();
    else if (m_input->focusProxy())
        m_input->setFocus();
    else
        m_fields->setFocus();
}
