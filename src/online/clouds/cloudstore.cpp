#include "online/clouds/cloudstore.h"

#include "core/feedback/resulttext.h"

QString CloudOutcome::text() const
{
    return reason.isEmpty() ? resultText(result) : reason;
}

CloudItem CloudItem::of(const ItemReader &item)
{
    const ItemRecord &record = item.record();
    CloudItem found{{item.nameOnDisk()}, item.text(ItemField::MoreText), record.size(), record.modified,
        record.isFolder()};
    for (const quint32 folder : item.snapshot().ancestors(item.id()))
        found.names.prepend(ItemReader(item.snapshot(), folder).nameOnDisk());
    return found;
}

bool isPlainName(const QString &name)
{
    return !name.isEmpty() && name != u"." && name != u".." && !name.contains('/')
        && !name.contains(QChar::Null);
}

CloudOutcome CloudStore::rename(const CloudItem &, const QString &, TMTime *, Progress &)
{
    return {Result::Failed};
}

CloudOutcome CloudStore::makeLink(const CloudItem &, QUrl *, Progress &)
{
    return {Result::Failed};
}
