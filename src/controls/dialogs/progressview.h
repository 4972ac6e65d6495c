#pragma once

#include "core/feedback/progressstate.h"

#include <QWidget>

class ElidedLabel;
class QLabel;
class QProgressBar;
class QPushButton;

// Draws one piece of long work, with the buttons to stop and to pause it.
class ProgressView : public QWidget {
    Q_OBJECT
public:
    // A window of its own shows the title in its frame.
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
