#pragma once

#include "catalog/items/annotationselector.h"
#include "controls/iconview/iconviewprotocols.h"
#include "controls/iconview/itempictures.h"

#include <QPointer>

class QSRIconView;
class Result;
class VXAlbumsManager;
class VXItemModel;

// Shows the top level of an item model in an icon grid. It supplies the grid with values of the items and the
// preferences, has thumbnails decoded for items that are visible or soon will be, and forwards changes of the
// model to the grid. It is the grid's data source as long as it exists.
class IconViewSource : public QObject, public MVXIconViewDataSourceProtocol {
public:
    IconViewSource(QSRIconView &grid, const VXItemModel &model);
    ~IconViewSource() override;

    ItemList items() const;
    ItemRef itemAt(int index) const; // null if there is no such item
    ItemPictures &pictures() { return m_pictures; }

    int numberOfItemsInView() const override;
    QString nameOfRootItem() const override;
    QString nameOfItemAtIndex(int index) const override;
    QString annotationOfItemAtIndex(int index, int line) const override;
    QString helpTagForItem(int index, int line) const override;
    int annotationLinesWanted(int line) const override { return m_annotations.at(line - 1).lines; }
    int ratingForItemAt(int index) const override;
    Picture iconOfItemAtIndex(int index, const QSize &size, double scale) override;
    QIcon badgeForItemAtIndex(int index) const override;
    QIcon secondBadgeForItemAtIndex(int index) const override;
    bool canEditItemNameAtIndex(int index) const override;
    EditName editNameOfItemAtIndex(int index) const override;
    int indexOfItem(const ItemRef &item) const override;
    void renameItemAtIndex(int index, const QString &name) override;
    bool canShowQuickEditForItemAtIndex(int index) const override;
    Qt::DropAction validateDrop(const QDropEvent &event, int *index) override;
    bool acceptDrop(const QDropEvent &event, int index) override;
    void moveSelectionBeforeCurrentItemAtIndex(int index) override;
    void insertItemsFromPasteBoard(const QMimeData &data, int beforeIndex) override;

private:
    void changeAlbum(std::function<Result(VXAlbumsManager &albums, quint32 album)> change);
    void followModel();
    void followRearrangement();
    void applyPreferences();

    const QPointer<QSRIconView> m_grid; // a window that closes may delete the grid first
    const VXItemModel &m_model;
    ItemPictures m_pictures;
    ItemList m_beforeRearrangement;

    QList<IconAnnotation> m_annotations;
    bool m_drawsGeotags = true;
};
