#pragma once

#include <QWidget>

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

    bool event(QEvent *event) override;

private:
    void saveFrame() const;
    void restoreFrame();
    void saveForNextStart() const;

    const Keys m_keys;
    bool m_wasShown = false;
};
