#pragma once

#include <QDialog>
#include <QTimer>

class HeldInput;
class ProgressView;

// Shows the progress of work that people have to wait for. It never opens over a question, because people
// couldn't answer it then and the work may be waiting for the answer. If the work continues afterwards, it
// opens then. While people are typing, it waits for a pause, because it would take the next keys. Of the keys
// it gets, it passes on Undo and Redo, which wait for the end of the work. After work that gives input
// back, all keys go to the window behind it.
class ModalProgressWindow : public QDialog {
public:
    ModalProgressWindow();
    void reject() override; // Escape stops the work, like the button
    void setVisible(bool visible) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void refresh();

    ProgressView *m_view;
    HeldInput *m_held;
    QTimer m_soon; // refreshes the window a little later
};
