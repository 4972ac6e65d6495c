#pragma once

#include <functional>

class QKeyEvent;

// The keys that mean the same in every view of items. A key whose command nobody has filled in keeps the
// meaning that the widget gives it.
struct ItemKeyCommands {
    std::function<void(bool shift)> tabKeyPressed; // Tab reaches a widget only through its event()
    std::function<void()> toggleQuickLook; // Space
    std::function<void()> showTavQuickLook; // +
    std::function<void()> deleteSelectedItems; // Delete, Backspace
    std::function<void()> deleteSelectedItemsANDOriginalFiles; // Shift+Delete
    std::function<void()> openItems; // Ctrl+Down
    std::function<bool(int rating)> changeRating; // 0 to 5; false: the digit is typed for a name

    // False when the key is left to the widget. The command may have deleted the widget, and this with it.
    bool handleKey(const QKeyEvent &event) const;
};
