#pragma once

#include <QTextEdit>
#include <functional>
#include <optional>

// A field for plain text that can grow and allow line breaks. Return, leaving the field, or dropping a text
// on it ends the edit; a dropped text replaces the old one. Escape undoes the edit.
class KVTextField : public QTextEdit {
    Q_OBJECT
public:
    explicit KVTextField(QWidget *parent = nullptr);

    std::function<void()> edited; // called once for each edit that changed the text

    // Wraps the text and grows with it, but never shrinks while people type.
    void setAllowAutoResize(bool allow);
    void setAllowReturnsInText(bool allow) { m_allowsReturns = allow; } // Ctrl+Return then ends the edit

    // Also sets the value that contentHasChanged() compares with. If people are in the field, they may be
    // about to type, so the caret stays in its place.
    void setStringValue(const QString &text);
    QString stringValue() const; // exactly as typed
    bool contentHasChanged() const { return m_initial != stringValue(); }
    bool isEditing() const { return m_beforeEdit != stringValue(); }
    void endEditing();
    // Replaces the selection with a text that people didn't type. Only fields that allow returns keep its
    // line breaks.
    void insertGivenText(const QString &text);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    int heightForWidth(int width) const override;

protected:
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void insertFromMimeData(const QMimeData *data) override;
    QMimeData *createMimeDataFromSelection() const override;

private:
    void prepareFor(const QString &text);
    void showCaret();

    std::optional<QString> m_initial;
    QString m_beforeEdit;
    bool m_allowsReturns = false;
    int m_grownHeight = 0;
};
