#include "metadata/writing/keywordedits.h"

#include "catalog/records/metadatafields.h"
#include "core/base/ascii.h"
#include "metadata/writing/editedmetadata.h"
#include "metadata/writing/keywordcopies.h"
#include "metadata/xmp/xmplists.h"

static constexpr char subjectTag[] = "subject";
static constexpr char windowsKeywordsTag[] = "IFD0:XPKeywords";

static QString iptcKeywordsTag()
{
    return metadataField(IptcText::Keywords)->iptcTwin;
}

namespace {
// The two main lists of keywords.
struct PlainKeywords {
    PlainKeywords(const EditedMetadata &edited, const XmpMeta &source);
    const QStringList &shown() const { return showsIptc ? inIptc : inXmp; }

    const QStringList inXmp, inIptc;
    const bool hasXmp, hasIptc; // also true if Undo brings the list back
    const bool showsIptc; // what readers show
};

PlainKeywords::PlainKeywords(const EditedMetadata &edited, const XmpMeta &source)
    : inXmp(xmpGetKeywords(source, XmpListSize::Whole))
    , inIptc(edited.iptc->values(iptcKeywordsTag()))
    , hasXmp(!inXmp.isEmpty() || edited.bringsBack(subjectTag)
          || (!edited.place.isInside() && source.has(XmpSchema::dc, subjectTag)))
    , hasIptc(edited.place.isInside() && (!inIptc.isEmpty() || edited.bringsBack(iptcKeywordsTag())))
    , showsIptc(!hasXmp || (hasIptc && edited.isIptcPreferred()))
{
}

// Programs may have stored different keywords in XMP and IPTC, and both lists keep their own. If XMP has no
// list, it gets one only for keywords that aren't plain ASCII or are too long for IPTC. Returns what readers
// show afterward.
QStringList editPlainKeywords(const PlainKeywords &old, const QStringList &now, EditedMetadata &edited)
{
    const QString twin = iptcKeywordsTag();
    ListChange words = differenceOf(old.shown(), now);
    words.former = edited.change.plainKeywords.former;
    const bool fitsIptc =
        old.hasIptc && edited.iptc->changeList(twin, edited.changeOf(twin, words, old.showsIptc));
    edited.isOnlyInXmp |= old.hasIptc && !fitsIptc;
    if (!old.hasXmp && fitsIptc && isAscii(words.add.join(u' ').toUtf8()))
        return edited.iptc->values(twin);
    if (!words.isEmpty()) {
        const bool replacesIptc = old.showsIptc && (!old.hasXmp || !fitsIptc);
        const QStringList list = replacesIptc ? old.inXmp + old.inIptc : old.inXmp;
        const ListChange own = edited.changeOf(subjectTag, words, replacesIptc || !old.showsIptc);
        edited.xmp->setList(XmpSchema::dc, subjectTag, changedList(list, own));
    }
    return edited.listAfterwards(now, twin);
}

QStringList wordsOfWindows(const QString &text)
{
    QStringList words = text.split(u';', Qt::SkipEmptyParts);
    for (QString &word : words)
        word = word.trimmed();
    return words;
}

void editWindowsKeywords(const ListChange &words, EditedMetadata &edited)
{
    const QStringList old = wordsOfWindows(edited.file.value(windowsKeywordsTag));
    if (!edited.place.isInside() || (old.isEmpty() && !edited.bringsBack(windowsKeywordsTag)))
        return;
    const QStringList now = changedList(old, edited.changeOf(windowsKeywordsTag, words, false));
    if (!differenceOf(old, now).isEmpty())
        edited.tags.set(windowsKeywordsTag, now.isEmpty() ? QStringList() : QStringList{now.join(u';')});
}
}

void editKeywords(EditedMetadata &edited)
{
    const XmpMeta &source = edited.shownXmp([](const XmpMeta &meta) {
        return meta.has(XmpSchema::dc, subjectTag) || meta.has(XmpSchema::lightroom, "hierarchicalSubject");
    });
    const PlainKeywords plain(edited, source);
    const KeywordsAndPaths old = {plain.shown(), xmpGetHierarchicalKeywords(source, XmpListSize::Whole)};
    KeywordsAndPaths now = old;
    now.change(edited.change);
    edited.written.keywords = editPlainKeywords(plain, now.plain, edited);
    const bool areElsewhere = &source != &edited.meta && !now.paths.isEmpty();
    if (now.paths != old.paths || areElsewhere)
        edited.xmp->setList(XmpSchema::lightroom, "hierarchicalSubject", now.paths);
    editKeywordCopies(edited.meta, old, now, edited.change.listsInFile, *edited.xmp);
    editWindowsKeywords(differenceOf(old.plain, now.plain), edited);
    edited.written.formerKeywords = old.plain;
    edited.written.formerHierarchicalKeywords = old.paths;
    edited.written.hierarchicalKeywords = now.paths;
}

QMap<QString, QStringList> keywordLists(const EditedMetadata &edited)
{
    QMap<QString, QStringList> lists = keywordCopies(edited.meta);
    lists.insert(subjectTag, edited.meta.items(XmpSchema::dc, subjectTag));
    lists.insert(iptcKeywordsTag(), edited.iptc->values(iptcKeywordsTag()));
    const QString windows =
        edited.tags.newValue(windowsKeywordsTag).value_or(edited.file.value(windowsKeywordsTag));
    lists.insert(windowsKeywordsTag, wordsOfWindows(windows));
    return lists;
}
