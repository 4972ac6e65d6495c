#pragma once

#include <QPlainTextEdit>

// Shows the newest lines of a log file.
class LogView : public QPlainTextEdit {
public:
    explicit LogView(qint64 mostBytes, QWidget *parent = nullptr);

    void showEndOf(const QString &path);

private:
    const qint64 m_mostBytes;
};
