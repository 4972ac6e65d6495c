#pragma once

#include "controls/editors/pickerfield.h"

#include <optional>

class QMenu;
class QMimeData;

// Keywords or people, each on a plate. Return, a comma or leaving the field makes a token of what was typed,
// or several keywords of a text with semicolons. Names that come from a list, a drag or another field stay
// whole. Backspace removes a token, the arrows select one, and a click, Down or the menu key opens its menu.
// No name is taken twice, whatever its case. Where nothing can be edited, use ValueField::setTokens().
class VextalTokenField : public QWidget {
public:
    // Drags of these types carry a JSON array of names.
    static inline const QString keywordsType = "com.kestrovel.keywords";
    static inline const QString peopleType = "com.kestrovel.people";
    static QMimeData *dragOf(const QString &type, const QStringList &names);
    static QStringList namesIn(const QMimeData &drag, const QString &type); // else its text, as one name

    explicit VextalTokenField(const QString &dragType, KVItemPickerTextField::Suggestions suggestions = {},
        QWidget *parent = nullptr);

    std::function<void()> tagsDidChange; // by people
    // For the names of several items, which not all of them need to have: giving a shown name again is a
    // change, too, and not a mistake that makes the field beep.
    bool isForSeveral = false;
    QStringList givenAgain() const { return m_givenAgain; } // with the last change
    std::function<void(QMenu &, const QString &token)> addMenuCommands;

    QStringList tokens() const { return m_tokens; }
    void setTokens(const QStringList &tokens); // leaves what is being typed
    void endEditing(); // makes a token of that
    bool isTyping() const { return !m_line->text().isEmpty(); }
    bool hasSelectedToken() const { return m_selected != none; }
    void setPlaceholderText(const QString &text); // shown while it has no tokens
    bool needsSave() const { return m_saved != m_tokens; }
    void didSave() { m_saved = m_tokens; }

    QRect tokenRect(int index) const { return places(width()).value(index); }
    QSize sizeHint() const override;
    int heightForWidth(int width) const override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    static constexpr int none = -1;

    QList<QRect> places(int width) const; // of the tokens, and last of the line for typing
    enum class Order { AsGiven, AsPeopleWant };
    void addNames(const QStringList &names, Order order = Order::AsGiven);
    void change(const QStringList &tokens, const QStringList &givenAgain = {});
    QStringList namesTyped(const QString &text) const;
    QStringList copiedTokens() const;
    void takeCompletedNames();
    bool handleKey(const QKeyEvent &key);
    void select(int index);
    void showTokenMenu();
    void arrange();

    QString m_dragType, m_placeholder;
    KVItemPickerTextField *m_line;
    QStringList m_tokens, m_givenAgain;
    std::optional<QStringList> m_saved;
    int m_selected = none;
    bool m_isDropTarget = false;
};
