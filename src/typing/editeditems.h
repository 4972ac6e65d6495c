#pragma once

#include "catalog/changes/remembereditems.h"
#include "typing/editkind.h"

namespace Notify {
inline constexpr Notification<> WaitingEditsChanged{"waitingEdits"}; // see EditedItems::waitingChanges()
}

// Remembers the items that people are typing about, and saves the text for the right ones, even if their
// catalog is updated meanwhile. An update keeps what is written into a photo. But it locks names, comments
// and labels, and its end would stop a command for several items halfway. So these edits wait until then, and
// so do later edits of the same items. Until the catalog is saved, they are also kept in a file, so that the
// next start can restore them after a crash.
class EditedItems {
    struct Edit;

public:
    // Exists while something that people typed is being written, and if that fails, until they have been
    // told. write() creates one. For any other way to save, create it yourself.
    class Attempt {
    public:
        Attempt(const ItemRef &item, const EditKind &kind, const QVariantList &typed);
        explicit Attempt(const std::shared_ptr<Edit> &edit);
        ~Attempt();
        Attempt(const Attempt &) = delete;
        void settle(); // call this when the text took effect, before you tell people about anything else

    private:
        const std::shared_ptr<Edit> m_edit;
    };

    EditedItems() = default;
    explicit EditedItems(const ItemList &items);

    // Call this before people type, so that they see what other computers have changed in the catalog. The
    // constructor does it, too.
    void readAgain() const;
    const ItemList &asBegun() const { return m_items; }
    bool areBeingUpdated() const;
    ItemList now() const; // in the same order; null for deleted items
    QString missing() const; // the name of an item that no longer exists, or null if all exist
    // Saves now, or after the update of the catalog. People are told if the change has to wait or if items no
    // longer exist.
    void write(const EditKind &kind, const QVariantList &typed) const;
    // For any other way to save: returns true if the edit has to wait. Then it will be written by its kind.
    bool leaveForLater(const EditKind &kind, const QVariantList &typed) const;
    // What waits to be written to all of these items, in the order in which people typed it. Show it in place
    // of the old values, or people would edit those.
    static QList<TypedChange> waitingChanges(const ItemList &items);
    // The latest of these for one value, such as `&TypedChange::name`.
    template <typename Change, typename Value>
    static std::optional<Value> waitingValue(const ItemRef &item, std::optional<Value> Change::*value)
    {
        std::optional<Value> latest;
        for (const TypedChange &change : waitingChanges({item})) {
            if (change.*value)
                latest = change.*value;
        }
        return latest;
    }
    // For any other way to save: calls the function, and tells people about each text it replaces that
    // another computer had written since this object was created.
    void whileWriting(const std::function<void()> &write) const;
    static bool wasTyped(const QString &text); // by people, since the program started
    static void writeWhatWaits(); // for quitting, after updates were stopped
    static void allIsSaved(); // after everything was saved: leaves only unsaved texts in the file
    // Create one when the program ends and it's too late to tell people what couldn't be saved. The next
    // start then writes every text that neither took effect nor was reported to people.
    class LeftToNextStart {
    public:
        LeftToNextStart();
        ~LeftToNextStart();
        LeftToNextStart(const LeftToNextStart &) = delete;
    };
    static void writingFails(); // call this before you tell people that their text couldn't be saved
    // The one that is being written now; null if there is none. Keep it until people have been told.
    static std::shared_ptr<Attempt> currentAttempt();
    // Writes what earlier runs left, unless the value has changed since people typed, even if only in the
    // file. Call this when the changes that those runs kept are back in the catalogs, so that the items have
    // the names they had then. Text about a catalog or file that can't be read stays where it is until that
    // is possible.
    static void writeAfterCrash();

private:
    using Edits = QList<std::shared_ptr<Edit>>;
    static Edits &waiting(); // in the order in which people typed them
    static Edits &unsaved(); // those that wait, and those that are written but not saved yet
    static Edits &underWay(); // one for each Attempt; the latest is last
    static std::shared_ptr<Edit> editOf(const ItemRef &item, const EditKind &kind, const QVariantList &typed);
    static void leave(const std::shared_ptr<Edit> &edit);
    bool mustWait(const TypedChange &change) const;
    static void wait(const std::shared_ptr<Edit> &edit);
    static void offerToTakeBack(const std::shared_ptr<Edit> &edit);
    static void writeNow(const std::shared_ptr<Edit> &edit); // after its find()
    static void writeLater();
    static void keepUnsaved(); // logs a failure
    static void saveThenForget(const Edits &written);

    ItemList m_items;
    RememberedItems m_remembered;
    QStringList m_texts; // the texts of a single item, as they were when people began to type
};
