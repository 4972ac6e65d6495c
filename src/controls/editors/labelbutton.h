#pragma once

#include <QAbstractButton>
#include <functional>

class QMenu;

// The label of a field, with a menu of commands. It stands out while it has the focus or the pointer is over
// it. Without commands it's a plain label.
class KVLabelButtonWithMenu : public QAbstractButton {
public:
    using AddMenuCommands = std::function<void(QMenu &)>;

    explicit KVLabelButtonWithMenu(const QString &title, QWidget *parent = nullptr);

    // Called once, when people first point at the label or move the focus there.
    void setMenuDelegate(AddMenuCommands addMenuCommands);
    void setTextAlignment(Qt::Alignment alignment); // default is Qt::AlignRight, next to its field
    // High enough for the whole title, which is cut off if there is less room.
    int heightForWidth(int width) const override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct TitlePlace {
        QRect room;
        int flags = 0;
    };

    bool canActivate();
    TitlePlace titlePlace(const QRect &area) const;
    void showMenu();

    AddMenuCommands m_addMenuCommands;
    QMenu *m_menu = nullptr;
    Qt::Alignment m_alignment = Qt::AlignRight;
};
