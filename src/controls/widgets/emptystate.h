#pragma once

#include <QWidget>

class QBoxLayout;
class QLabel;

// What to say where there are no items, and what people can do about it.
struct EmptyState {
    struct Button {
        QString title;
        QString command; // controls/commands/commands.h; left out while nobody offers it
        bool operator==(const Button &) const = default;
    };

    QString imageName;
    QString title; // empty: there is nothing to say
    QString advice = {};
    QList<Button> buttons = {};

    bool operator==(const EmptyState &) const = default;
};

// Says it, in the middle of its parent and above the empty view there.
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
