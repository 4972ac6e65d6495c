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

// Versions that don't know the field leave it as it is, so it also says to which update it belongs. In the
// older format, that isn't certain.
UpdateMark UpdateMark::ofIDs(const CatalogContents &catalog)
{
    const UpdateMark latest = of(catalog);
    ByteReader reader(catalog.fields.value(CatalogField::KeptItemIDs));
    const UpdateMark keeper{reader.u32(), reader.u64()}, since{reader.u32(), reader.u64()};
    return catalog.block.mCatalogIs64 && reader.ok() && keeper == latest ? since : latest;
}

void UpdateMark::keepIDs(const CatalogContents &before, CatalogContents &now)
{
    ByteWriter writer;
    for (const UpdateMark &mark : {of(now), ofIDs(before)})
        writer.u32(mark.date).u64(mark.number);
    now.fields.insert(CatalogField::KeptItemIDs, writer.result());
}
