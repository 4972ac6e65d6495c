/*
 * Keeps the table of view styles, each with its texts and a function that creates its controller.
 * The order of the table is the order that viewStyles() hands out.
 */
#include "browser/views/viewstyles.h"

#include "browser/views/iconviewcontroller.h"
#include "browser/views/listviewcontroller.h"
#include "browser/views/views.texts.h"

#include <algorithm>

template <class View>
static ItemViewController *make()
{
    return new View;
}

static const ViewStyle styles[] = {
    {VXViewStyle::Icons, "viewAsIcons", "ToolbarButtonViewIcons", Text::ShowAsIcons,
        make<VXNewIconViewController>},
    {VXViewStyle::List, "viewAsList", "ToolbarButtonViewList", Text::ShowAsList,
        make<VXOutlineViewController>},
};

std::span<const ViewStyle> viewStyles()
{
    return styles;
}

const ViewStyle *findViewStyle(VXViewStyle style)
{
    // Styles without an entry, such as Columns, give null, so callers must check.
    const auto found = std::ranges::find(styles, style, &ViewStyle::style);
    return found != std::end(styles) ? found : nullptr;
}
