/*
 * Runs one renaming at a time: begin() opens a field over the name, and the callback given to it
 * leads to ended(), which passes the typed name to the data source. While the field is open, the
 * view reports changes through follow(), which may look the item up again and move the field or
 * give up. m_field and m_index belong together and are both reset in ended().
 */
#include "controls/iconview/iconnameeditor.h"

#include "controls/iconview/iconview.h"
#include "controls/lists/inlineeditor.h"
#include "core/base/runloop.h"

IconNameEditor::IconNameEditor(QSRIconView &view)
    : m_view(view)
{
}

bool IconNameEditor::isOpen() const
{
    return m_field;
}

void IconNameEditor::begin(int index)
{
    const auto [text, selectedLength, item] = m_view.dataSource().editNameOfItemAtIndex(index);
    m_index = index;
    m_field = new InlineEditor(
        text, m_view.viewport(), [this](const std::optional<QString> &typed) { ended(typed); });
    m_field->setItem(item);
    m_field->setAlignment(Qt::AlignCenter);
    m_field->setFont(m_view.nameFont());
    m_field->setAccessibleName(m_view.dataSource().nameOfItemAtIndex(index));
    // The field grows while someone types, since its width depends on the text.
    QObject::connect(m_field, &QLineEdit::textEdited, m_field, [this] { place(); });
    // place() needs m_index and the font of the field, so both are set before.
    place();
    m_field->begin(selectedLength);
    m_view.redrawItemAtIndex(index);
}

void IconNameEditor::end(bool accept)
{
    if (m_field)
        m_field->end(accept);
}

void IconNameEditor::ended(const std::optional<QString> &typed)
{
    // The item is read while the field is still known, and both members are reset before the view
    // or the data source is called. Those calls then find the editor closed.
    const ItemRef item = std::exchange(m_field, nullptr)->item();
    const int shown = std::exchange(m_index, -1);
    // The item can have moved since the last update, so its index is looked up again just before
    // renaming. A field without an item relies on the index shown.
    const int edited = item ? m_view.dataSource().indexOfItem(item) : shown;
    m_view.redrawItemAtIndex(shown);
    if (typed && edited >= 0)
        m_view.dataSource().renameItemAtIndex(edited, *typed);
}

void IconNameEditor::follow(int newIndex)
{
    m_index = newIndex;
    if (!m_field)
        return;
    if (m_field->item()) // an update may have given its ID to another item
        RunLoop::after(
            0, m_field, [this] { findItem(); }, RunLoop::During::Always);
    else if (newIndex < 0 || m_field->hasItem())
        m_field->giveUp();
}

void IconNameEditor::findItem()
{
    const ItemRef item = m_field ? m_field->item() : nullptr;
    const int index = item ? m_view.dataSource().indexOfItem(item) : -1;
    if (m_field && index < 0)
        return m_field->giveUp();
    if (index == m_index)
        return;
    // The new index must be set first, as place() positions the field by it.
    m_index = index;
    m_view.scrollIndexToVisible(index);
    place();
    m_view.viewport()->update();
}

// The field is wider than the cell if the name needs that.
void IconNameEditor::place()
{
    if (!m_field || m_index < 0)
        return;
    constexpr int margin = 3, roomForTyping = 24;
    QRect rect = m_view.nameRectForItemAtIndex(m_index).adjusted(0, -margin, 0, margin);
    const int room = m_view.viewport()->width();
    const int needed = m_field->fontMetrics().horizontalAdvance(m_field->text()) + roomForTyping;
    // For a name of 100 at x 10, a needed width of 180 and a room of 500, the field grows by 80.
    // It would move 40 to the left, but stops at 0 to stay inside the view.
    if (const int more = std::min(needed, room) - rect.width(); more > 0) {
        rect.setWidth(rect.width() + more);
        rect.moveLeft(std::clamp(rect.x() - more / 2, 0, room - rect.width()));
    }
    m_field->setGeometry(rect);
}
