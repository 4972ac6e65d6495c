#pragma once

#include <QWidget>

class QAbstractButton;
class QMenu;
class QToolButton;

// A titled part of an inspector, which people open and close by its header. Its height follows from its
// width, as that of its contents does.
class KVSectionView : public QWidget {
    Q_OBJECT
public:
    // Takes the contents, which must answer heightForWidth().
    explicit KVSectionView(QWidget *contents, QWidget *parent = nullptr);

    void setSectionName(const QString &name);
    // The preference that remembers whether it is open. Set it again to take up what others stored there.
    void setAutoSaveName(const QString &name);
    QString autoSaveName() const { return m_autoSaveName; }
    void setDrawTopDivider(bool draws);
    // A gear at the end of the header opens this menu, which stays the caller's; null for no gear.
    void setToolsMenu(QMenu *menu);

    bool isOpen() const;
    QAbstractButton *header() const;
    QToolButton *headerToolsButton() const { return m_tools; }

    int heightForWidth(int width) const override;

Q_SIGNALS:
    void sectionOpened(bool open); // by people; its height is another one now

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    class Header;

    void headerPressed(bool open);

    Header *m_header;
    QToolButton *m_tools;
    QWidget *m_contents;
    QString m_autoSaveName;
};
