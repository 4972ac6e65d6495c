#pragma once

#include <QLineEdit>
#include <functional>
#include <optional>

struct pmrToken;

// The field in which a name is changed where it stands. Return, Tab and losing the focus accept, Escape
// cancels. It ends exactly once, and has gone by the time it tells: an alert that follows cannot end it a
// second time. It deletes itself.
class InlineEditor : public QLineEdit {
public:
    using Ended = std::function<void(const std::optional<QString> &typed)>; // empty: cancelled or unchanged

    InlineEditor(const QString &text, QWidget *parent, Ended ended);

    void begin(qsizetype selectedLength); // shows it, with the focus and that much of its text selected
    void end(bool accept); // the focus goes back to the parent
    // After an update of its catalogue, the item's ID may be that of another file.
    void cancelAtUpdateOf(const pmrToken &edited);

protected:
    bool event(QEvent *event) override;

private:
    const QString m_original;
    Ended m_ended;
};
