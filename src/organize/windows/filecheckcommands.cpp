/*
 * Offers the command that checks the selected items against their stored checksums, and passes the
 * whole selection to VXFileCheckResultManager.
 */
#include "organize/windows/filecheckcommands.h"

#include "catalog/items/realitem.h"
#include "organize/filecheck/filecheckresults.h"
#include "organize/windows/windows.texts.h"

namespace {
bool belongsToCatalog(const VextalItem &item)
{
    return RealItem(item).hasCatalog();
}

// Asks for the catalog first, so that features are only looked up for items that have one.
bool catalogStoresChecksums(const VextalItem &item)
{
    return belongsToCatalog(item) && dbHasCatalogFeature(item.catalogID(), CatalogFeature::Checksums);
}

void verifyFileCheck(const ItemRequest &request)
{
    VXFileCheckResultManager::singleton().runFileCheckVerificationForFiles(request.items);
}

const ItemCommand fileCheckRows[] = {
    {"verifyFileCheck", Text::MenuVerifyFileCheck, MenuPart::Tools, any<belongsToCatalog>, verifyFileCheck,
        any<catalogStoresChecksums>},
};
}

std::span<const ItemCommand> fileCheckCommands()
{
    return fileCheckRows;
}
