#include "catalog/contents/updatemark.h"

#include "core/base/bytes.h"

#include <QRandomGenerator>

UpdateMark UpdateMark::of(const CatalogContents &catalog)
{
    const dbmemCatBlock &block = catalog.block;
    const QByteArray number = catalog.fields.value(CatalogField::UpdateNumber);
    // The older format can't store the date.
    return {
        block.mCatalogIs64 ? convMacTime2TamblorTime(block.mCatalogUpdated) : 0, ByteReader(number).u64()};
}

void UpdateMark::renew(CatalogFields &fields)
{
    fields.insert(
        CatalogField::UpdateNumber, ByteWriter().u64(QRandomGenerator::system()->generate64()).result());
}
