#pragma once

#include <functional>

class QKeyEvent;

// Keys that do the same in every view of items. If a function is empty, the widget handles its key as usual.
struct ItemKeyCommands {
    std::function<void(bool shift)> tabKeyPressed; // Qt sends Tab only to a widget's event()
    std::function<void()> toggleQuickLook; // Space
    std::function<void()> showTavQuickLook; // +
    std::function<void()> deleteSelectedItems; // Delete, Backspace
    std::function<void()> deleteSelectedItemsANDOriginalFiles; // Shift+Delete
    std::function<void()> openItems; // Ctrl+Down
    // 0 to 5; returns false if the digit should count as typing a name.
    std::function<bool(int rating)> changeRating;

    // Returns false if the widget should handle the key. The command may have deleted the widget, and this
    // object with it.
    bool handleKey(const QKeyEvent &event) const;
};
