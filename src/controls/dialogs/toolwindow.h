#pragma once

#include <QWidget>

class QPushButton;

// A window that stays open beside the others while people work. Closing only hides it. One with keys comes
// back where it was, and at the next start if it was open; app/tools.cpp lists those.
class ToolWindow : public QWidget {
public:
    // Of the preferences; null: that is not remembered.
    struct Keys {
        const char *frame = nullptr; // ".x", ".y", ".width" and ".height" are added
        const char *wasOpen = nullptr;
    };

    // With a parent it stays in front of that window.
    explicit ToolWindow(Keys keys, QWidget *parent = nullptr);

    void showGUI(); // and brings it to the front
    static bool wasOpenAtQuit(Keys keys);

protected:
    virtual void appWillTerminate() { } // no destructor runs: write what must last
    virtual void databaseWillLoad() { } // drop every reference to items
    virtual void databaseLoaded() { }

    // With these it has the keys of a dialog: Return presses the button that has the focus, else `standard`,
    // and Escape presses `cancel`.
    void setDialogButtons(QPushButton *standard, QPushButton *cancel);
    void letEscapeClose() { m_closesWithEscape = true; } // for windows without such buttons

    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void saveFrame() const;
    void restoreFrame();
    void saveForNextStart() const;

    const Keys m_keys;
    bool m_wasShown = false;
    bool m_closesWithEscape = false;
    QPushButton *m_standardButton = nullptr;
    QPushButton *m_cancelButton = nullptr;
};
