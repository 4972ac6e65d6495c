#pragma once

#include "catalog/changes/itemjob.h"
#include "catalog/storage/token.h"
#include "catalog/versions/lostedits.h"
#include "core/base/results.h"
#include "core/text/textid.h"
#include "typing/editeditems.h"

#include <QStringList>

struct ItemChange;

QString typedTextIn(const ItemChange &change); // everything that people typed, such as captions and keywords
// Tells people that something they typed couldn't be saved. The message shows the text and offers to copy it,
// because they can't see it anywhere else. If the text is empty, it's the usual message for a failure.
void tellUnsavedText(TextID operation, Result result, const QString &name, const QString &text);
// The same for changeItems().
TellFailures tellingText(const ItemChange &change);
void tellLostTexts(const QString &texts); // see Notify::TextsLost
void tellReplacedTexts(const QString &texts); // see Notify::UnseenTextsReplaced
// See Notify::TextsReplacedInMerge. Tells only about texts that people have replaced without seeing them.
void tellTextsReplacedInMerge(const QList<ReplacedText> &replaced);

// Each keyword is written as soon as it is typed. While this object exists, tellUnsavedText() only collects
// what wasn't saved. After that, there is one message for each item.
class UnsavedTexts {
public:
    UnsavedTexts();
    ~UnsavedTexts();
    UnsavedTexts(const UnsavedTexts &) = delete;
    static UnsavedTexts *current(); // null if there is none

    void add(const QString &title, const QString &reason, const QString &text);
    bool isEmpty() const { return m_texts.empty(); }
    void tell(); // at once

    // Items whose disk people didn't insert when they were asked. They aren't asked again.
    std::vector<pmrToken> withoutDisk;

private:
    struct Unsaved {
        QString title, reason;
        QStringList parts;
        std::vector<std::shared_ptr<EditedItems::Attempt>> attempts;
    };
    std::vector<Unsaved> m_texts;
    UnsavedTexts *const m_outer;
};
