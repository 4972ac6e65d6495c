#pragma once

#include "catalog/items/itemref.h"
#include "controls/commands/commands.h"
#include "core/text/textid.h"

#include <QPointer>
#include <QWidget>
#include <algorithm>
#include <span>
#include <vector>

class VextalViewControllerProtocol;
class VextalWindowControllerProtocol;

// What commands on items can ask their window to do. A window leaves empty what it can't do.
struct ItemWindowCalls {
    std::function<ItemList()> activeSelection; // of the list that has or last had the focus
    std::function<VextalViewControllerProtocol *()> activeView; // the list whose selection that is
    std::function<void(const ItemRef &hit)> showItemInCatalog;
    std::function<void(const ItemList &items)> searchTheseItems;
    std::function<void(const ItemRef &item)> openInSeparateWindow;
    std::function<void(const ItemRef &item)> selectInLibrary; // a catalog or catalog folder
    // Shows and selects the item, and starts editing its name.
    std::function<void(const ItemRef &item)> renameInLibrary;
};

// The window in which people chose a command on items.
struct ItemWindow {
    QPointer<QWidget> widget; // null if it was closed or there is none
    VextalWindowControllerProtocol *controller = nullptr;
    ItemWindowCalls calls;
};

// A command with the items that it should act on.
struct ItemRequest {
    ItemList items;
    ItemWindow window;
    int tag = 0;

    // The first items, which decide whether a command is enabled. That way a menu opens quickly even with a
    // million selected items. When a command runs, it skips items that it can't handle.
    std::span<const ItemRef> sample() const;
    static constexpr int mostInSample = 1000;
};

template <bool (*test)(const VextalItem &)>
bool any(const ItemRequest &request)
{
    return std::ranges::any_of(request.sample(), [](const ItemRef &item) { return test(*item); });
}

template <bool (*test)(const VextalItem &)>
bool one(const ItemRequest &request)
{
    return request.items.size() == 1 && test(*request.items.first());
}

template <bool (*test)(const VextalItem &)>
bool first(const ItemRequest &request) // the first item decides, as when something is copied
{
    return !request.items.isEmpty() && test(*request.items.first());
}

ItemList thoseThat(bool (*test)(const VextalItem &), const ItemList &items);

// The parts of the context menu, with separators between them. The Item menu includes the whole part Tools;
// other commands need a line in app/mainmenu.cpp.
enum class MenuPart { Opening, Catalogs, Editing, Tools, NewFolders, Deleting };

struct MenuPlace {
    constexpr MenuPlace(MenuPart inPart)
        : part(inPart)
    {
    }
    // Puts the command into a submenu of the tools. Commands of all tools that name the same title share the
    // submenu. A separator appears where the group changes from one command to the next.
    constexpr explicit MenuPlace(TextID submenuTitle, int groupInSubmenu = 0)
        : submenu(submenuTitle)
        , group(groupInSubmenu)
    {
    }

    MenuPart part = MenuPart::Tools;
    TextID submenu;
    int group = 0;
};

// The tags of a command whose variants form a submenu. The object that offers the command supplies their
// titles.
struct Variants {
    int first = 0, last = -1;
    // Used instead of `last` if the number changes; called each time a menu opens.
    int (*countNow)() = nullptr;

    constexpr explicit operator bool() const { return first <= last || countNow; }
    int lastNow() const { return countNow ? first + countNow() - 1 : last; }
};

struct ItemCommand {
    const char *name;
    TextID title;
    MenuPlace place;
    bool (*applies)(const ItemRequest &); // if false, the context menu leaves the command out
    void (*run)(const ItemRequest &);
    bool (*isPossible)(const ItemRequest &) = nullptr; // null if it is enabled whenever it applies
    // For a title, check mark or icon that changes.
    void (*describe)(const ItemRequest &, CommandState &) = nullptr;
    Variants variants = {};
    const char *shortcut = nullptr; // only for commands in the part Tools
    // Fills a submenu that replaces the command in the context menu.
    void (*fillSubmenu)(QMenu *, const ItemList &) = nullptr;

    CommandState state(const ItemRequest &request) const;
};

// While this object exists, its rows are commands of the program. Windows and the menu bar use the rows that
// exist when they are created. Main thread.
class ItemCommandRows {
public:
    ItemCommandRows(std::span<const ItemCommand> rows); // the rows must outlive this object
    ~ItemCommandRows();
    ItemCommandRows(const ItemCommandRows &) = delete;

private:
    const std::span<const ItemCommand> m_rows;
};

// In the order of the context menu: by part, then in the order they were added.
std::vector<std::reference_wrapper<const ItemCommand>> itemCommands();
const ItemCommand *itemCommandNamed(const QString &name); // null if there is none
