#pragma once

#include <QAbstractButton>
#include <functional>

class QMenu;

// The label of a field that has commands. It shows that under the pointer and with the focus; without any
// command it stays a plain label.
class KVLabelButtonWithMenu : public QAbstractButton {
public:
    using AddMenuCommands = std::function<void(QMenu &)>;

    explicit KVLabelButtonWithMenu(const QString &title, QWidget *parent = nullptr);

    void setMenuDelegate(AddMenuCommands addMenuCommands); // asked once, when people first come near
    void setTextAlignment(Qt::Alignment alignment); // Qt::AlignRight, beside its field, unless told
    int heightForWidth(int width) const override; // with all of its title, which is cut where that lacks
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
