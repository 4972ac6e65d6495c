#pragma once

#include "controls/dialogs/toolwindow.h"
#include "core/text/textid.h"

#include <memory>
#include <vector>

class QMenu;

// The tool windows of the program. Each has a command that opens it, and is created when first needed.
class ToolWindowList : public QObject {
public:
    struct Row {
        const char *command;
        TextID title; // in the Window menu; empty if the command is in another menu
        const char *shortcut;
        ToolWindow::Keys keys;
        std::unique_ptr<ToolWindow> (*make)();
        bool toggles = false; // the command also hides the window
        bool beginsGroup = false; // starts a new group in the Window menu

        Row inNewGroup() const
        {
            Row first = *this;
            first.beginsGroup = true;
            return first;
        }
    };

    // For a subclass of ToolWindow with a default constructor and `static constexpr Keys keys`.
    template <typename Window>
    static Row row(const char *command, TextID title = {}, const char *shortcut = nullptr)
    {
        return {command, title, shortcut, Window::keys,
            []() -> std::unique_ptr<ToolWindow> { return std::make_unique<Window>(); }};
    }
    template <typename Window>
    static Row toggle(const char *command, TextID title = {}, const char *shortcut = nullptr)
    {
        Row toggled = row<Window>(command, title, shortcut);
        toggled.toggles = true;
        return toggled;
    }

    static constexpr int staysOpen = 1; // pass this tag to a command so that it never hides its window

    explicit ToolWindowList(std::vector<Row> rows);

    void addTo(QMenu *menu) const;
    void reOpen(); // reopens the windows that were open when the program last quit or crashed

private:
    bool isOpen(size_t index) const;
    void open(size_t index);

    const std::vector<Row> m_rows;
    std::vector<std::unique_ptr<ToolWindow>> m_windows; // null until first needed
};
