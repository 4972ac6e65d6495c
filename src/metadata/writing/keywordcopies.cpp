#include "metadata/writing/keywordcopies.h"

#include "core/formats/dataxml.h"
#include "metadata/writing/xmpedit.h"
#include "metadata/xmp/xmplists.h"

#include <QXmlStreamWriter>

using namespace XmpSchema;

static constexpr QChar levelMark = '|';

namespace {
class KeywordEdit {
public:
    KeywordEdit(const KeywordsAndPaths &shown, const KeywordsAndPaths &edited)
        : m_removedPaths(changedList(shown.paths, {.remove = edited.paths}))
        , m_addedPaths(changedList(edited.paths, {.remove = shown.paths}))
        , m_removedWords(changedList(shown.plain, {.remove = edited.plain}))
        , m_addedWords(changedList(edited.plain, {.remove = shown.plain}))
    {
    }
    // Programs may store a path with fewer or more levels, so also compare the last one.
    QStringList withoutRemoved(QStringList paths) const
    {
        paths.removeIf([this](const QString &path) {
            return m_removedPaths.contains(path) || m_removedWords.contains(path.section(levelMark, -1));
        });
        return paths;
    }
    QStringList applied(const QStringList &paths) const
    {
        const QStringList kept = withoutRemoved(paths) + m_addedPaths;
        return changedList(kept, {.add = withoutLevelsOf(kept, m_addedWords)});
    }
    ListChange ofWords() const { return {.add = m_addedWords, .remove = m_removedWords}; }

private:
    const QStringList m_removedPaths, m_addedPaths, m_removedWords, m_addedWords;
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
    return xml.atEnd() && !xml.hasError() ? paths : QStringList();
}

void writeCategories(const QStringList &paths, QXmlStreamWriter &xml)
{
    QStringList names;
    for (const QString &path : paths)
        names.append(path.section(levelMark, 0, 0));
    names.removeDuplicates();
    for (const QString &name : std::as_const(names)) {
        QStringList below;
        for (const QString &path : paths) {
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

void editKeywordCopies(
    const XmpMeta &meta, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited, XmpEdit &edit)
{
    const KeywordEdit change(shown, edited), changeWithSlashes(withSlashes(shown), withSlashes(edited));
    for (const XmpKeywordCopy &copy : xmpKeywordCopies(meta)) {
        const KeywordEdit &its = copy.levelMark == u'/' ? changeWithSlashes : change;
        const bool isForKeywords = copy.others.isEmpty();
        const QStringList paths = isForKeywords ? its.applied(copy.paths) : its.withoutRemoved(copy.paths);
        if (paths != copy.paths)
            edit.setList(copy.schema, copy.name, copy.others + copy.entriesFor(paths));
    }
    const QStringList categories = pathsOfCategories(meta.property(acdsee, "categories").value_or(QString()));
    const QStringList paths = change.applied(categories);
    if (!categories.isEmpty() && paths != categories)
        edit.setValue(acdsee, "categories", paths.isEmpty() ? QString() : categoriesOfPaths(paths));
}

QStringList editedKeywordText(
    const QString &text, const KeywordsAndPaths &shown, const KeywordsAndPaths &edited)
{
    QStringList words = text.split(u';', Qt::SkipEmptyParts);
    for (QString &word : words)
        word = word.trimmed();
    const QStringList changed = changedList(words, KeywordEdit(shown, edited).ofWords());
    if (changed == words)
        return {text};
    return changed.isEmpty() ? QStringList() : QStringList{changed.join(u';')};
}
