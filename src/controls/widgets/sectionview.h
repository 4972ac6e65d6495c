#pragma once

#include <QWidget>

class QAbstractButton;
class QMenu;
class QToolButton;

// A section of an inspector, with a header that people click to open and close it. Its height depends on its
// width, because its contents do so, too.
class KVSectionView : public QWidget {
    Q_OBJECT
public:
    // Takes ownership of the contents, which must implement heightForWidth().
    explicit KVSectionView(QWidget *contents, QWidget *parent = nullptr);

    void setSectionName(const QString &name);
    // The preference that remembers whether the section is open. Set it again to read a value that was stored
    // elsewhere.
    void setAutoSaveName(const QString &name);
    QString autoSaveName() const { return m_autoSaveName; }
    void setDrawTopDivider(bool draws);
    // Adds a gear at the end of the header that opens this menu. The caller keeps the menu. Null removes the
    // gear.
    void setToolsMenu(QMenu *menu);

    bool isOpen() const;
    QAbstractButton *header() const;
    QToolButton *headerToolsButton() const { return m_tools; }

    int heightForWidth(int width) const override;

Q_SIGNALS:
    void sectionOpened(bool open); // people have opened or closed it, so its height has changed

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
