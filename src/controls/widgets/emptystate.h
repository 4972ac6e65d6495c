#pragma once

#include <QWidget>

class QBoxLayout;
class QLabel;

// What a view says if it has no items, and commands that help people.
struct EmptyState {
    struct Button {
        QString title;
        // See controls/commands/commands.h; the button is hidden while nothing offers the command.
        QString command;
        bool operator==(const Button &) const = default;
    };

    QString imageName;
    QString title; // if empty, nothing is shown
    QString advice = {};
    QList<Button> buttons = {};

    bool operator==(const EmptyState &) const = default;
};

// Shows an EmptyState in the center of its parent, on top of the empty view.
class EmptyStateView : public QWidget {
public:
    explicit EmptyStateView(QWidget *parent);

    void setState(const EmptyState &state);
    const EmptyState &state() const { return m_state; }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void center();

    EmptyState m_state;
    QLabel *m_title;
    QLabel *m_advice;
    QBoxLayout *m_buttons;
};
