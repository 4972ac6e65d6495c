#pragma once

#include <QWidget>

class QPushButton;

// A window that stays open beside the others while people work. Closing it only hides it. A window with keys
// remembers its position and reopens at the next start if it was open. app/tools.cpp lists those windows.
class ToolWindow : public QWidget {
public:
    // Keys of the preferences. Null if that isn't remembered.
    struct Keys {
        const char *frame = nullptr; // ".x", ".y", ".width" and ".height" are added
        const char *wasOpen = nullptr;
    };

    // If it has a parent, it stays in front of that window.
    explicit ToolWindow(Keys keys, QWidget *parent = nullptr);

    void showGUI(); // shows the window and brings it to the front
    static bool wasOpenAtQuit(Keys keys);
    // True if people use this window to change items, such as photos. In all others, Undo and Redo leave
    // items alone, because people wouldn't notice the change.
    virtual bool changesItems() const { return false; }

protected:
    virtual void appWillTerminate() { } // save here what must not be lost, since no destructor will run
    virtual void databaseWillLoad() { } // release all references to items here
    virtual void databaseLoaded() { }

    // Makes the keys work as in a dialog: Return presses the button that has the focus, or else `standard`,
    // and Escape presses `cancel`, which may be null.
    void setDialogButtons(QPushButton *standard, QPushButton *cancel);
    void letEscapeClose() { m_closesWithEscape = true; } // for windows without such buttons

    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void saveFrame() const;
    void restoreFrame();
    void saveForNextStart() const;
    void rememberOpen(bool isOpen) const;

    const Keys m_keys;
    bool m_wasShown = false;
    bool m_closesWithEscape = false;
    QPushButton *m_standardButton = nullptr;
    QPushButton *m_cancelButton = nullptr;
};
