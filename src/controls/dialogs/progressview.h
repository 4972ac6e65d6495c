#pragma once

#include "core/feedback/progressstate.h"

#include <QWidget>

class ElidedLabel;
class QLabel;
class QProgressBar;
class QPushButton;

// Shows the progress of one task, with buttons to stop and pause it.
class ProgressView : public QWidget {
    Q_OBJECT
public:
    // InWindowFrame is for a separate window, which has the title in its frame.
    enum class Title { Shown, InWindowFrame };

    explicit ProgressView(Title title, QWidget *parent = nullptr);
    void show(const ProgressState &state);

Q_SIGNALS:
    void stopPressed();
    void pausePressed();

private:
    void addWidgets();
    void showNumber(const ProgressState &state);
    void showPreview(const ProgressState &state);

    const bool m_hasTitle;
    QLabel *m_preview;
    ElidedLabel *m_title, *m_prompt, *m_subPrompt;
    QLabel *m_number;
    QProgressBar *m_bar;
    QPushButton *m_pause, *m_stop;
    qint64 m_previewKey = 0;
};
