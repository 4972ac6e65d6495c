#pragma once

#include <QHash>
#include <QWidget>

class ProgressView;
class QScrollArea;
class QVBoxLayout;

// Lists the work that runs beside people's other work. It opens when the first begins, and closes when the
// last has ended or was stopped.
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

// From now on, the window and the panel of work that people wait for open by themselves.
void showProgressInWindows();
