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
// The two main lists of keywords. Both can be missing if people see those of a document's or video's own
// properties.
struct PlainKeywords {
    explicit PlainKeywords(const EditedMetadata &edited)
        : inXmp(xmpGetKeywords(edited.meta, XmpListSize::Whole))
        , inIptc(edited.iptc->values(iptcKeywordsTag()))
        , hasXmp(!inXmp.isEmpty() || edited.bringsBack(subjectTag)
              || (!edited.place.isInside() && edited.meta.has(XmpSchema::dc, subjectTag)))
        , hasIptc(edited.place.isInside() && (!inIptc.isEmpty() || edited.bringsBack(iptcKeywordsTag())))
        , prefersIptc(!hasXmp || (hasIptc && edited.isIptcPreferred()))
    {
    }
    const QStringList &main() const { return prefersIptc ? inIptc : inXmp; }

    const QStringList inXmp, inIptc;
    const bool hasXmp, hasIptc; // also true if Undo brings the list back
    const bool prefersIptc;
};

// Programs may have stored different keywords in XMP and IPTC, and both lists keep their own. If XMP has no
// list, it gets one only for keywords that aren't plain ASCII or are too long for IPTC.
void editPlainKeywords(const PlainKeywords &old, const QStringList &now, EditedMetadata &edited)
{
    const QString twin = iptcKeywordsTag();
    ListChange words = differenceOf(old.main(), now);
    words.former = now; // the order
    const bool fitsIptc = old.hasIptc && edited.iptc->changeList(twin, edited.changeOf(twin, words));
    edited.isOnlyInXmp |= old.hasIptc && !fitsIptc;
    if (!old.hasXmp && fitsIptc && isAscii(words.add.join(u' ').toUtf8()))
        return;
    const bool replacesIptc = old.prefersIptc && (!old.hasXmp || !fitsIptc);
    const QStringList list = replacesIptc ? old.inXmp + old.inIptc : old.inXmp;
    edited.xmp->setList(XmpSchema::dc, subjectTag, changedList(list, edited.changeOf(subjectTag, words)));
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
    const QStringList now = changedList(old, edited.changeOf(windowsKeywordsTag, words));
    if (!differenceOf(old, now).isEmpty())
        edited.tags.set(windowsKeywordsTag, now.isEmpty() ? QStringList() : QStringList{now.join(u';')});
}
}

void editKeywords(EditedMetadata &edited)
{
    static constexpr char pathsTag[] = "hierarchicalSubject";
    const FormerLists &seen = edited.change.seenLists;
    const PlainKeywords plain(edited);
    const KeywordsAndPaths old = {plain.main(), edited.meta.items(XmpSchema::lightroom, pathsTag)};
    const QStringList shownPaths = xmpGetHierarchicalKeywords(edited.meta, XmpListSize::Whole);
    KeywordsAndPaths now;
    if (seen.keywords != QStringList())
        now = {edited.seenList(seen.keywords, old.plain),
            edited.seenList(seen.hierarchicalKeywords, shownPaths)};
    now.change(edited.change);
    // Even an empty list hides the keywords that people saw.
    if (now.plain != old.plain || (now.plain.isEmpty() && !seen.keywords.value_or(QStringList()).isEmpty()))
        editPlainKeywords(plain, now.plain, edited);
    if (now.paths != old.paths)
        edited.xmp->setList(XmpSchema::lightroom, pathsTag, now.paths);
    if (now.plain.isEmpty())
        edited.xmp->remove(XmpSchema::pdf, "Keywords"); // readers would use this text instead
    editKeywordCopies(edited.meta, old, now, edited.change.listsInFile, *edited.xmp);
    editWindowsKeywords(differenceOf(old.plain, now.plain), edited);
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
