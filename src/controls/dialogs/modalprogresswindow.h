#pragma once

#include <QDialog>

class ProgressView;

// The panel of work that people have to wait for.
class ModalProgressWindow : public QDialog {
public:
    ModalProgressWindow();
    void reject() override; // Escape stops the work, as the button does

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void refresh();

    ProgressView *m_view;
};
