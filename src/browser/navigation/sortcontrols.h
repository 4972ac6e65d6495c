#pragma once

#include "catalog/items/itemsorting.h"

#include <QWidget>
#include <functional>
#include <optional>

class KVColorButton;
class QMenu;
class VXPopupButton;

// The menu with the values to sort by, and the button for the direction. The preferences store the choice as
// an index into the table of sort keys, after which come the annotation fields.
class SortControls : public QWidget {
public:
    // `changed` is called when the order has changed, except by setAlbum().
    SortControls(std::function<void()> changed, QWidget *parent);

    void setAlbum(std::optional<quint32> album); // the album that is shown
    void setRoomForDirection(bool hasRoom);

    SortDescriptors sortDescriptors() const;
    bool isUnsorted() const { return m_keyIndex == unsorted; }

private:
    static constexpr int unsorted = -1;

    void takeStoredSort();
    int getSortMenuIndexFromKey(const QString &key) const;
    void readAnnotationNames();
    void fillMenu();
    void addEntry(QMenu *menu, int keyIndex);
    void choose(int keyIndex, bool ascending);
    void showChoice();
    QString annotationAt(int keyIndex) const;
    QString titleOf(int keyIndex) const;

    const std::function<void()> m_changed;
    KVColorButton *m_direction;
    VXPopupButton *m_popup;
    QStringList m_annotationNames;
    std::optional<quint32> m_album;
    int m_keyIndex = 0;
    bool m_ascending = true;
    bool m_hasRoomForDirection = true;
};
