#pragma once

#include "core/preferences/pref.h"

#include <QLineEdit>
#include <functional>

class KVColorButton;
class QMenu;

// A text field for searching or filtering. Its button or the Down key opens a menu with the owner's options
// and the recent searches. Escape clears the field. Connect to textChanged() and returnPressed(), which is
// also sent when people choose a recent search.
class SearchField : public QLineEdit {
public:
    // Pressing Return adds the text to the recent searches.
    SearchField(const QString &name, const Pref<QStringList> &recentSearches, QWidget *parent = nullptr);

    void setOptions(std::function<void(QMenu *)> addOptions); // called each time the menu opens
    void setImage(const QString &imageName); // replaces the magnifying glass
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
