#pragma once

#include <QTextEdit>
#include <functional>
#include <optional>

// A field for plain text that can grow and take line breaks. An edit ends by Return, by leaving the field or
// by a drop, which replaces the text; Escape takes it back.
class KVTextField : public QTextEdit {
public:
    explicit KVTextField(QWidget *parent = nullptr);

    std::function<void()> edited; // once for each edit that changed the text

    void setAllowAutoResize(
        bool allow); // wraps, and is as high as its text; it never shrinks under the caret
    void setAllowReturnsInText(bool allow) { m_allowsReturns = allow; } // Ctrl+Return still ends the edit
    void setKeepPastedLines(bool keep) { m_keepsPastedLines = keep; } // also where Return ends the edit

    void setStringValue(const QString &text); // also the initial value
    QString stringValue() const; // as people typed it
    bool contentHasChanged() const { return m_initial != stringValue(); }
    bool isEditing() const { return m_beforeEdit != stringValue(); }
    void endEditing();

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
    bool m_allowsReturns = false, m_keepsPastedLines = false;
    int m_grownHeight = 0;
};
