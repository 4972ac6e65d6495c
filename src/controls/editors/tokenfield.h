#pragma once

#include "controls/editors/pickerfield.h"

#include <optional>

class QMenu;
class QMimeData;

// Edits keywords or people, each shown as a token. Return, a comma or leaving the field turns the typed text
// into a token; for keywords, semicolons separate several. Names from a list, a drag or another field stay
// whole. Backspace removes a token, the arrow keys select one, and a click, the Down key or the menu key
// opens its menu. The same name can't be added twice, even in upper or lower case. For values that can't be
// edited, use ValueField::setTokens().
class VextalTokenField : public QWidget {
    Q_OBJECT
public:
    // Drags of these types contain a JSON array of names.
    static inline const QString keywordsType = "com.kestrovel.keywords";
    static inline const QString peopleType = "com.kestrovel.people";
    static QMimeData *dragOf(const QString &type, const QStringList &names);
    // For other drags, their text as one name.
    static QStringList namesIn(const QMimeData &drag, const QString &type);

    explicit VextalTokenField(const QString &dragType, KVItemPickerTextField::Suggestions suggestions = {},
        QWidget *parent = nullptr);

    std::function<void()> tagsDidChange; // people have changed them
    // For the names of several items, when not all items have each name. Entering a shown name again then
    // adds it to all items; otherwise the field would beep.
    bool isForSeveral = false;
    // Otherwise, a person whom people have deleted is only removed when they type another name or leave the
    // field. The other name takes the place of the deleted one, so it gets the same face in the photo.
    bool removesAtOnce = false;
    // Names that people entered again with the last change.
    QStringList givenAgain() const { return m_givenAgain; }
    std::function<void(QMenu &, const QString &token)> addMenuCommands;

    QStringList tokens() const { return m_tokens; }
    void setTokens(const QStringList &tokens); // keeps what people are typing
    void endEditing(); // turns what they typed into a token
    bool isTyping() const { return !m_line->text().isEmpty() || !m_deleted.isNull(); }
    bool hasSelectedToken() const { return m_selected != none; }
    void setPlaceholderText(const QString &text); // shown while there are no tokens
    bool needsSave() const { return m_saved != m_tokens; }
    void didSave() { m_saved = m_tokens; }

    QRect tokenRect(int index) const { return places(width()).value(index); }
    QSize sizeHint() const override;
    int heightForWidth(int width) const override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    static constexpr int none = -1;

    void measureTokens();
    QList<QRect> places(int width) const; // the rectangles of the tokens, followed by that of the text field
    enum class Order { AsGiven, AsPeopleWant };
    void addNames(const QStringList &names, Order order = Order::AsGiven);
    void change(const QStringList &tokens, const QStringList &givenAgain = {});
    QStringList namesTyped(const QString &text) const;
    QStringList copiedTokens() const;
    void takeCompletedNames();
    bool handleKey(const QKeyEvent &key);
    void remove(int index);
    void select(int index);
    void showTokenMenu();
    void arrange();

    QString m_dragType, m_placeholder;
    KVItemPickerTextField *m_line;
    QStringList m_tokens, m_givenAgain;
    QList<int> m_widths; // of the tokens
    std::optional<QStringList> m_saved;
    int m_selected = none;
    QString m_replaced; // by the name that people are typing
    QString m_deleted; // see removesAtOnce
    qsizetype m_placeOfDeleted = none;
    bool m_isDropTarget = false;
};
