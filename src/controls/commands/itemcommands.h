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

// What commands on items ask of their window. What is left empty is a command that the window does not have.
struct ItemWindowCalls {
    std::function<ItemList()> activeSelection; // of the list that has the focus, or had it last
    std::function<VextalViewControllerProtocol *()> activeView; // that list
    std::function<void(const ItemRef &hit)> showItemInCatalog;
    std::function<void(const ItemList &items)> searchTheseItems;
    std::function<void(const ItemRef &item)> openInSeparateWindow;
    std::function<void(const ItemRef &item)> selectInLibrary; // a catalogue or catalogue folder
    std::function<void(const ItemRef &item)> renameInLibrary; // shows and selects it, and edits its name
};

// A window in which commands on items are given.
struct ItemWindow {
    QPointer<QWidget> widget; // null: gone, or none
    VextalWindowControllerProtocol *controller = nullptr;
    ItemWindowCalls calls;
};

// One command as it is given.
struct ItemRequest {
    ItemList items;
    ItemWindow window;
    int tag = 0;

    // A menu opens at once, also with a million items selected: the first ones speak for all. A command
    // passes over the items that it cannot take.
    std::span<const ItemRef> sample() const;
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
bool first(const ItemRequest &request) // which stands for all, as when something is copied
{
    return !request.items.isEmpty() && test(*request.items.first());
}

ItemList thoseThat(bool (*test)(const VextalItem &), const ItemList &items);

// The parts of the context menu, between separators. The Item menu takes the part Tools as it is; the other
// commands have their lines in app/mainmenu.cpp.
enum class MenuPart { Opening, Catalogs, Editing, Tools, NewFolders, Deleting };

struct MenuPlace {
    constexpr MenuPlace(MenuPart inPart)
        : part(inPart)
    {
    }
    // A submenu among the tools. All rows that name the same title share it, whichever tool they are of.
    // Where the group changes from one row to the next, a separator stands.
    constexpr explicit MenuPlace(TextID submenuTitle, int groupInSubmenu = 0)
        : submenu(submenuTitle)
        , group(groupInSubmenu)
    {
    }

    MenuPart part = MenuPart::Tools;
    TextID submenu;
    int group = 0;
};

// The tags of a command that is a submenu of its variants. Their titles come from whoever answers it.
struct Variants {
    int first = 0, last = -1;
    int (*countNow)() = nullptr; // in place of `last` where it changes; asked whenever a menu opens

    constexpr explicit operator bool() const { return first <= last || countNow; }
    int lastNow() const { return countNow ? first + countNow() - 1 : last; }
};

struct ItemCommand {
    const char *name;
    TextID title;
    MenuPlace place;
    bool (*applies)(const ItemRequest &); // else no context menu has it
    void (*run)(const ItemRequest &);
    bool (*isPossible)(const ItemRequest &) = nullptr; // null: whenever it applies
    void (*describe)(const ItemRequest &, CommandState &) = nullptr; // where yes or no is not all
    Variants variants = {};
    const char *shortcut = nullptr; // of a row in the part Tools
    void (*fillSubmenu)(QMenu *, const ItemList &) = nullptr; // what stands in its place in the context menu

    CommandState state(const ItemRequest &request) const;
};

// While it lives, its rows are commands of the program. Windows and the menu bar take the rows that are there
// when they are made. Main thread.
class ItemCommandRows {
public:
    ItemCommandRows(std::span<const ItemCommand> rows); // they must outlive it
    ~ItemCommandRows();
    ItemCommandRows(const ItemCommandRows &) = delete;

private:
    const std::span<const ItemCommand> m_rows;
};

// In the order of the context menu: by part, and within one as they were added.
std::vector<std::reference_wrapper<const ItemCommand>> itemCommands();
const ItemCommand *itemCommandNamed(const QString &name); // null when there is none
