/*
 * Collects the item commands of the program from the ItemCommandRows that currently exist, sorted
 * for the context menu. It stores references, so the rows must stay in place while registered.
 */
#include "controls/commands/itemcommands.h"

#include "catalog/storage/snapshot.h"

static std::vector<std::reference_wrapper<const ItemCommand>> &addedRows()
{
    // Never deleted, because static ItemCommandRows may outlive it.
    static auto *rows = new std::vector<std::reference_wrapper<const ItemCommand>>;
    return *rows;
}

std::span<const ItemRef> ItemRequest::sample() const
{
    // A view into `items`, not a copy: 3 items give 3, a million give 1000. It is valid only while
    // the list is unchanged.
    return {items.constData(), size_t(qMin(items.size(), qsizetype(mostInSample)))};
}

ItemList thoseThat(bool (*test)(const VextalItem &), const ItemList &items)
{
    ItemList found;
    std::ranges::copy_if(items, std::back_inserter(found), [&](const ItemRef &item) { return test(*item); });
    return found;
}

CommandState ItemCommand::state(const ItemRequest &request) const
{
    const ManyItemReads reads;
    // isPossible() runs only if applies() is true, but describe() is called even for a disabled
    // command.
    CommandState state = {applies(request) && (!isPossible || isPossible(request))};
    if (describe)
        describe(request, state);
    return state;
}

ItemCommandRows::ItemCommandRows(std::span<const ItemCommand> rows)
    : m_rows(rows)
{
    for (const ItemCommand &row : rows) {
        // Each row is added before the next is checked, so this also finds duplicates within
        // `rows`.
        if (itemCommandNamed(row.name))
            qFatal("two item commands are named %s", row.name);
        addedRows().emplace_back(row);
    }
    // Stable, to keep the order of adding within a part.
    std::ranges::stable_sort(addedRows(), {}, [](const ItemCommand &row) { return row.place.part; });
}

ItemCommandRows::~ItemCommandRows()
{
    for (const ItemCommand &own : m_rows)
        std::erase_if(addedRows(), [&](const ItemCommand &row) { return &row == &own; });
}

std::vector<std::reference_wrapper<const ItemCommand>> itemCommands()
{
    return addedRows();
}

const ItemCommand *itemCommandNamed(const QString &name)
{
    const auto found =
        std::ranges::find_if(addedRows(), [&](const ItemCommand &row) { return name == row.name; });
    return found == addedRows().end() ? nullptr : &found->get();
}
