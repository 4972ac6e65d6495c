#include "controls/iconview/iconnameeditor.h"

#include "controls/iconview/iconview.h"
#include "controls/widgets/inlineeditor.h"

void IconNameEditor::begin(int index)
{
    const auto [text, selectedLength, item] = m_view.dataSource().editNameOfItemAtIndex(index);
    m_index = index;
    m_field = new InlineEditor(text, m_view.viewport(), [this](const std::optional<QString> &typed) {
        m_field = nullptr;
        const int edited = std::exchange(m_index, -1);
        m_view.redrawItemAtIndex(edited);
        if (typed)
            m_view.dataSource().renameItemAtIndex(edited, *typed);
    });
    m_field->cancelAtUpdateOf(item);
    m_field->setAlignment(Qt::AlignCenter);
    m_field->setFont(m_view.nameFont());
    m_field->setAccessibleName(m_view.dataSource().nameOfItemAtIndex(index));
    QObject::connect(m_field, &QLineEdit::textEdited, m_field, [this] { place(); });
    place();
    m_field->begin(selectedLength);
    m_view.redrawItemAtIndex(index);
}

void IconNameEditor::end(bool accept)
{
    if (m_field)
        m_field->end(accept);
}

void IconNameEditor::follow(int newIndex)
{
    if (newIndex < 0)
        end(false);
    else
        m_index = newIndex;
}

// Wider than the cell where the name needs it.
void IconNameEditor::place()
{
    if (!m_field)
        return;
    constexpr int margin = 3, roomForTyping = 24;
    QRect rect = m_view.nameRectForItemAtIndex(m_index).adjusted(0, -margin, 0, margin);
    const int room = m_view.viewport()->width();
    const int needed = m_field->fontMetrics().horizontalAdvance(m_field->text()) + roomForTyping;
    if (const int more = std::min(needed, room) - rect.width(); more > 0) {
        rect.setWidth(rect.width() + more);
        rect.moveLeft(std::clamp(rect.x() - more / 2, 0, room - rect.width()));
    }
    m_field->setGeometry(rect);
}
