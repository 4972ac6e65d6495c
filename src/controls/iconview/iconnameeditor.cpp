#include "controls/iconview/iconnameeditor.h"

#include "controls/iconview/iconview.h"
#include "controls/inlineeditor.h"

void IconNameEditor::begin(int index)
{
    const auto [text, selectedLength] = m_view.dataSource().editNameOfItemAtIndex(index);
    m_index = index;
    m_field = new InlineEditor(text, m_view.viewport(), [this](const std::optional<QString> &typed) {
        m_field = nullptr;
        const int edited = std::exchange(m_index, -1);
        m_view.redrawItemAtIndex(edited);
        if (typed)
            m_view.dataSource().renameItemAtIndex(edited, *typed);
    });
    m_field->setAlignment(Qt::AlignCenter);
    m_field->setFont(m_view.nameFont());
    m_field->setAccessibleName(m_view.dataSource().nameOfItemAtIndex(index));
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

void IconNameEditor::place()
{
    if (m_field)
        m_field->setGeometry(m_view.nameRectForItemAtIndex(m_index).adjusted(0, -3, 0, 3));
}
