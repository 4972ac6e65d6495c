#pragma once

#include <QHash>
#include <QWidget>

class ProgressView;
class QScrollArea;
class QVBoxLayout;

// Lists the tasks that run in the background. It opens when the first one starts and closes when the last one
// has finished or was stopped.
class ProgressWindow : public QWidget {
public:
    ProgressWindow();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void refresh();
    ProgressView *addView(quint32 id);
    void removeViewsExcept(const QList<quint32> &ids);
    void fitToViews();

    QScrollArea *m_scroll;
    QVBoxLayout *m_list;
    QHash<quint32, ProgressView *> m_views;
};

// Call this once. From then on, the progress window opens automatically, and so does the one for work that
// people have to wait for.
void showProgressInWindows();
