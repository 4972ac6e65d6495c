/*
 * Keeps the fixed table of view styles, from which the window enables its buttons, looks up a
 * style and creates the view. Two checks on the root narrow the choice: suits() rules a style out,
 * while opensAsList() only decides how a root is first shown.
 */
#include "browser/itemwindow/viewstyles.h"

#include "browser/details/detailsviewcontroller.h"
#include "browser/views/browserviewcontroller.h"
#include "browser/views/galleryviewcontroller.h"
#include "browser/views/iconviewcontroller.h"
#include "browser/views/listviewcontroller.h"
#include "browser/views/views.texts.h"
#include "catalog/items/vextalitem.h"

#include <algorithm>

// Gives each table entry a plain function pointer. The caller must take ownership of the new view.
template <class View>
static ItemViewController *make()
{
    return new View;
}

static constexpr bool needsFolders = true;

// The order matters: it gives the toolbar segments their indexes, and the first entry is the
// fallback.
static const ViewStyle styles[] = {
    {VXViewStyle::Icons, "viewAsIcons", "ToolbarButtonViewIcons", Text::ShowAsIcons,
        make<VXNewIconViewController>},
    {VXViewStyle::List, "viewAsList", "ToolbarButtonViewList", Text::ShowAsList,
        make<VXOutlineViewController>},
    {VXViewStyle::Columns, "viewAsColumns", "ToolbarButtonViewColumns", Text::ShowAsColumns,
        make<VXBrowserViewController>, needsFolders},
    {VXViewStyle::Details, "viewAsDetails", "ToolbarButtonViewDetails", Text::ShowAsDetails,
        make<VXDetailsViewController>},
    {VXViewStyle::Gallery, "viewAsGallery", "ToolbarButtonViewGallery", Text::ShowAsGallery,
        make<VXGalleryViewController>},
};

bool ViewStyle::suits(const VextalItem *root) const
{
    const bool isGathered =
        root && (root->isFoundSet() || root->isAlbum() || root->itemClass() == ItemClass::DuplicatesRoot);
    // Columns with an album gives false; without a root, every style suits.
    return !needsFolders || !isGathered;
}

bool opensAsList(const VextalItem *root)
{
    return root
        && (root->itemClass() == ItemClass::DuplicatesRoot
            || root->itemClass() == ItemClass::FileCheckResults);
}

std::span<const ViewStyle> viewStyles()
{
    return styles;
}

const ViewStyle *findViewStyle(VXViewStyle style)
{
    // The result points into the static table, so it stays valid.
    const auto found = std::ranges::find(styles, style, &ViewStyle::style);
    return found != std::end(styles) ? found : nullptr;
}
