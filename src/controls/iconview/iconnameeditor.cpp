#include "controls/iconview/iconnameeditor.h"

#include "controls/iconview/iconview.h"

#include <QKeyEvent>
#include <QLineEdit>

namespace {
class NameField final : public QLineEdit {
public:
    using QLineEdit::QLineEdit;
    std::function<void(bool accept)> finish; // empty once it has ended

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress && finish) {
            const int key = static_cast<QKeyEvent *>(event)->key();
            if (QList<int>{Qt::Key_Return, Qt::Key_Enter, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Escape}
                    .contains(key)) {
                std::exchange(finish, {})(key != Qt::Key_Escape);
                return true;
            }
        }
        return QLineEdit::event(event);
    }

    void keyPressEvent(QKeyEvent *event) override
    {
        QLineEdit::keyPressEvent(event);
        event->accept(); // the arrows would go on to the grid and move its selection
    }

    void focusOutEvent(QFocusEvent *event) override
    {
        QLineEdit::focusOutEvent(event);
        if (event->reason() != Qt::PopupFocusReason && finish)
            std::exchange(finish, {})(true);
    }
};
}

void IconNameEditor::begin(int index)
{
    const auto [text, selectedLength] = m_view.dataSource().editNameOfItemAtIndex(index);
    auto *field = new NameField(text, m_view.viewport());
    field->finish = [this](bool accept) { end(accept); };
    field->setAlignment(Qt::AlignCenter);
    field->setFont(m_view.nameFont());
    field->setAccessibleName(m_view.dataSource().nameOfItemAtIndex(index));
    m_field = field;
    m_index = index;
    place();
    field->show();
    field->setFocus();
    field->setSelection(0, selectedLength);
    m_view.redrawItemAtIndex(index);
}

// The field goes first: renaming may show an alert, whose taking the focus would end the edit once more.
void IconNameEditor::end(bool accept)
{
    if (!m_field)
        return;
    auto *field = static_cast<NameField *>(std::exchange(m_field, nullptr));
    const int index = std::exchange(m_index, -1);
    field->finish = {};
    if (m_view.window()->focusWidget() == field)
        m_view.setFocus();
    field->hide();
    field->deleteLater();
    m_view.redrawItemAtIndex(index);
    if (accept)
        m_view.dataSource().renameItemAtIndex(index, field->text());
}

void IconNameEditor::follow(int newIndex)
{
    if (newIndex < 0)
        end(false);
    else
        m_index = newIndex;
}

void IconNameEditor::place()
{
    if (m_field)
        m_field->setGeometry(m_view.nameRectForItemAtIndex(m_index).adjusted(0, -3, 0, 3));
}
