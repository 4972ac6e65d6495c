/*
 * Carries an edit of the keywords over to the copies that other programs keep: their XMP lists and
 * ACDSee's category text. KeywordEdit holds the difference between the shown and the edited
 * keywords and applies it to one list at a time. The ACDSee text is parsed into paths such as
 * "Places|Rome", edited like the other lists and written as XML again. A copy is written only if
 * its paths change, and an empty one stays empty unless its own change brings it back.
 */
#include "metadata/writing/keywordcopies.h"

#include "core/formats/dataxml.h"
#include "metadata/writing/xmpedit.h"
#include "metadata/xmp/xmplists.h"

#include <QXmlStreamWriter>

using namespace XmpSchema;

static constexpr QChar levelMark = '|';
static constexpr char categoriesTag[] = "categories";

namespace {
class KeywordEdit {
public:
    KeywordEdit(const KeywordsAndPaths &shown, const KeywordsAndPaths &edited)
        : m_paths(differenceOf(pathsOf(shown), pathsOf(edited)))
        , m_words(differenceOf(shown.plain, edited.plain))
    {
    }
    const ListChange &ofPaths() const { return m_paths; }
    // Programs may store a path with fewer or more levels, so also compare the last one. Windows stores whole
    // paths as plain keywords: "Places/Rome".
    QStringList applied(const QStringList &paths, const ListChange &own) const
    {
        // An empty list gets no new keywords, so an edit doesn't start lists for programs that
        // have none.
        if (paths.isEmpty() && !own.bringsListBack())
            return paths;
        QStringList changed = changedList(paths, own);
        // Removing the plain keyword "Rome" also drops "Places|Rome", by its last level. Removing
        // the plain "Places/Rome" drops it by its whole path.
        changed.removeIf([&](const QString &path) {
            const bool isRemoved = m_paths.remove.contains(path)
                || m_words.remove.contains(path.section(levelMark, -1))
                || m_words.remove.contains(QString(path).replace(levelMark, u'/'));
            // What own.former lists isn't dropped here, even if the general change removes it.
            return isRemoved && !own.former.contains(path);
        });
        // Returning the old order lets the caller's comparison find no change, so nothing is
        // written.
        const bool isSame = differenceOf(paths, changed).isEmpty(); // perhaps in another order
        return isSame ? paths : changed;
    }

private:
    // Without paths, the plain keywords count as paths of one level. Each side of the difference
    // is judged by itself.
    static const QStringList &pathsOf(const KeywordsAndPaths &keywords)
    {
        return keywords.paths.isEmpty() ? keywords.plain : keywords.paths;
    }

    const ListChange m_paths, m_words;
};

// Lists that separate levels with "/" store a "/" in a keyword as "\", so the two can't be told apart.
KeywordsAndPaths withSlashes(KeywordsAndPaths keywords)
{
    keywords.plain.replaceInStrings("\\", "/");
    keywords.paths.replaceInStrings("\\", "/");
    return keywords;
}

// ACDSee stores keywords as a text:
//    <Category Assigned="0">Places<Category Assigned="1">Rome</Category></Category>
// Returns nothing if the text is damaged, so that it stays unchanged.
QStringList pathsOfCategories(const QString &text)
{
    constexpr qsizetype mostLevels = 100; // the paths of a malicious text could use up all memory
    QStringList paths, levels;
    QList<bool> isAssigned;
    // Runs when a child begins and when the element ends, because the name is complete by then.
    // Clearing the flag keeps a parent with children from being added twice. In the example above,
    // "Places" isn't assigned, so the result is just "Places|Rome".
    const auto finishName = [&] {
        if (!isAssigned.isEmpty() && isAssigned.last() && !levels.last().trimmed().isEmpty())
            paths.append(levels.join(levelMark));
        if (!isAssigned.isEmpty())
            isAssigned.last() = false;
    };
    DataXml xml(text);
    while (!xml.atEnd() && levels.size() <= mostLevels) {
        xml.readNext();
        if (xml.isCharacters() && !xml.isWhitespace() && !levels.isEmpty()) {
            levels.last() += xml.text();
        } else if (xml.isStartElement() && xml.name() == u"Category") {
            finishName();
            levels.append(QString());
            isAssigned.append(xml.attributes().value("Assigned") == u"1");
        } else if (xml.isEndElement() && xml.name() == u"Category") {
            finishName();
            levels.removeLast();
            isAssigned.removeLast();
        }
    }
    // Levels nested too deeply leave the loop before the end, so they give an empty list just as a
    // syntax error does.
    return xml.atEnd() && !xml.hasError() ? paths : QStringList();
}

// Groups the paths by their first level and calls itself with the rest. "Places|Rome" and
// "Places|Oslo" give one "Places" with two children, and "Places" is assigned only if it is also a
// path by itself.
void writeCategories(const QStringList &paths, QXmlStreamWriter &xml)
{
    QStringList names;
    for (const QString &path : paths)
        names.append(path.section(levelMark, 0, 0));
    names.removeDuplicates();
    for (const QString &name : std::as_const(names)) {
        QStringList below;
        for (const QString &path : paths) {
            // With the mark in the comparison, "Place" doesn't take in "Places|Rome".
            if (path.startsWith(name + levelMark))
                below.append(path.sliced(name.size() + 1));
        }
        xml.writeStartElement("Category");
        xml.writeAttribute("Assigned", paths.contains(name) ? "1" : "0");
        xml.writeCharacters(name);
        writeCategories(below, xml);
        xml.writeEndElement();
    }
}

QStringList categoryPaths(const XmpMeta &meta)
{
    return pathsOfCategories(meta.property(acdsee, categoriesTag).value_or(QString()));
}

QString categoriesOfPaths(const QStringList &paths)
{
    QString text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement("Categories");
    writeCategories(paths, xml);
    xml.writeEndElement();
    return text;
}
}

void editKeywordCopies(const XmpMeta &meta, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited,
    const QMap<QString, ListChange> &back, XmpEdit &edit)
{
    const KeywordEdit change(shown, edited), changeWithSlashes(withSlashes(shown), withSlashes(edited));
    for (const XmpKeywordCopy &copy : xmpKeywordCopies(meta)) {
        const KeywordEdit &its = copy.levelMark == u'/' ? changeWithSlashes : change;
        const bool isForKeywords = copy.others.isEmpty();
        // A list that also has other entries gets no new keywords by default, but removed ones
        // still leave it, because applied() checks them separately.
        const ListChange usual = isForKeywords ? its.ofPaths() : ListChange();
        const QStringList paths = its.applied(copy.paths, back.value(copy.name, usual));
        if (paths != copy.paths)
            edit.setList(copy.schema, copy.name, copy.others + copy.entriesFor(paths));
    }
    const QStringList categories = categoryPaths(meta);
    const QStringList paths = change.applied(categories, back.value(categoriesTag, change.ofPaths()));
    if (paths != categories)
        edit.setValue(acdsee, categoriesTag, paths.isEmpty() ? QString() : categoriesOfPaths(paths));
}

QMap<QString, QStringList> keywordCopies(const XmpMeta &meta)
{
    // The keys must stay the names that editKeywordCopies looks up in `back`.
    QMap<QString, QStringList> copies = {{categoriesTag, categoryPaths(meta)}};
    for (const XmpKeywordCopy &copy : xmpKeywordCopies(meta))
        copies.insert(copy.name, copy.others + copy.paths);
    return copies;
}
