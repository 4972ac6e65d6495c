#pragma once

#include <QDialog>
#include <QTimer>

class ProgressView;

// The panel of work that people have to wait for. It never opens over a question, which could not be answered
// then: the work may be waiting for that answer. It opens afterwards if the work goes on.
class ModalProgressWindow : public QDialog {
public:
    ModalProgressWindow();
    void reject() override; // Escape stops the work, as the button does

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void refresh();

    ProgressView *m_view;
    QTimer m_soon; // refreshes
};
