#pragma once

#include "catalog/changes/remembereditems.h"

class VextalViewControllerProtocol;

// Remembers the selection and scroll position of a view while a catalog is updated.
class PlaceInView {
public:
    PlaceInView() = default; // scrolled to the top, with nothing selected
    explicit PlaceInView(const VextalViewControllerProtocol &view);

    ItemList selection() const; // without items that no longer exist
    ItemRef firstVisibleItem() const { return m_firstVisible.find().value(0); }

private:
    RememberedItems m_selection, m_firstVisible;
};
