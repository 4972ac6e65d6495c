#pragma once

#include "online/services/placeservices.h"

#include <QWidget>

class QListWidget;

// What a search for places has found, in a panel above the bar with the field in which people typed. It lies
// inside the window of that field and stays until people close it. Whoever goes through its rows sees each
// place.
class FoundPlacesPanel : public QWidget {
public:
    using Show = std::function<void(const ExifPosition &)>;
    FoundPlacesPanel(const QList<FoundPlace> &places, QWidget *field, Show show);

    void takeFocus(); // for the keys that choose a row

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void place();

    QWidget *const m_field;
    QListWidget *const m_list;
};
