/*
 * Turns dragged keywords or people into a drop that gives them to the target or to the selection
 * around it.
 */
#include "inspector/commands/worddrops.h"

#include "catalog/items/vextalitem.h"
#include "controls/commands/itemwindows.h"
#include "controls/editors/tokenfield.h"
#include "organize/words/wordedits.h"

QStringList typesOfWords()
{
    // dropOfWords() picks its type by position, so keywords must stay first and people second.
    return {VextalTokenField::keywordsType, VextalTokenField::peopleType};
}

bool isDragOfWords(const QMimeData &data)
{
    return std::ranges::any_of(typesOfWords(), [&](const QString &type) { return data.hasFormat(type); });
}

std::optional<Drop> dropOfWords(const QMimeData &data, const ItemRef &target)
{
    // Data with both formats counts as keywords.
    const bool isKeywords = data.hasFormat(VextalTokenField::keywordsType);
    const auto kind = isKeywords ? WordLists::Kind::Keywords : WordLists::Kind::People;
    const QStringList words = VextalTokenField::namesIn(data, typesOfWords()[isKeywords ? 0 : 1]);
    if (!target || words.isEmpty() || !target->canXMP() || !canTakeWords(kind, *target))
        return {};
    return Drop{Qt::CopyAction, [=] {
                    // Read when the drop runs, so the selection of that moment counts. If A, B and
                    // C are selected and the target is B, all three get the words. If it is D,
                    // only D does.
                    const ItemList selection = ask<ItemWindows>()->frontmostSelection();
                    const auto isTarget = [&](const ItemRef &item) { return item->sameItem(*target); };
                    giveWords(
                        kind, words, std::ranges::any_of(selection, isTarget) ? selection : ItemList{target});
                }};
}
