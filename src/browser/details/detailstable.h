#pragma once

#include "controls/iconview/iconviewhover.h"
#include "controls/iconview/itempictures.h"
#include "controls/lists/tableview.h"

class DetailsCell;
class DetailsModel;

// The rows of the details view. Qt paints only the first column, but for the mouse, tool tips and editing,
// each field of a row acts as a cell of its own.
class DetailsTable : public KVTableView {
public:
    explicit DetailsTable(QWidget *parent = nullptr);
    ~DetailsTable() override;

    std::function<void(const ItemRef &item, int rating)> rate; // called when people click a star
    // Called for a click on the legend of a catalog.
    std::function<void(const ItemRef &catalog, qint16 findFileKind)> findKind;
    std::function<void(const ItemRef &item, const QPoint &inWindow)> showQuickEdit;
    void setAllowQuickEdit(bool allow);

    DetailsModel &itemModel() const { return *m_model; }
    ItemPictures &pictures() { return m_pictures; }
    void showAnnotations(); // shows the annotations that people have chosen

    QModelIndex indexAt(const QPoint &point) const override;
    QRect visualRect(const QModelIndex &index) const override;

protected:
    bool viewportEvent(QEvent *event) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent *event) override;

private:
    explicit DetailsTable(DetailsModel *model, QWidget *parent);

    QStyleOptionViewItem optionOf(const QModelIndex &row) const;
    IndexRange visibleRows() const;
    bool pressControl(const QPoint &point);

    DetailsModel *const m_model;
    ItemPictures m_pictures;
    DetailsCell *const m_cell;
    IconViewHover m_hover;
    bool m_allowsQuickEdit = false;
    bool m_pressIsUsedUp = false;
};
