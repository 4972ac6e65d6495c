#pragma once

#include "core/preferences/pref.h"

#include <QLineEdit>
#include <functional>

class KVColorButton;
class QMenu;

// A field to search or filter with. Its button, or the Down key, opens a menu of the owner's options and the
// recent searches; Escape empties it. Follow textChanged(), and returnPressed(), which also comes when a
// recent search is chosen.
class SearchField : public QLineEdit {
public:
    // Return adds the text to the recent searches.
    SearchField(const QString &name, const Pref<QStringList> &recentSearches, QWidget *parent = nullptr);

    void setOptions(std::function<void(QMenu *)> addOptions); // asked each time the menu opens
    void setImage(const QString &imageName); // in place of the magnifying glass
    void noteRecentSearch();
    QMenu *searchMenu() const;

    QSize sizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    QStringList recentSearches() const;
    void fillMenu();

    const Pref<QStringList> m_recentSearches;
    std::function<void(QMenu *)> m_addOptions;
    KVColorButton *m_menuButton;
    KVColorButton *m_clearButton;
};
