#pragma once

#include "core/preferences/pref.h"
#include "core/text/textid.h"
#include "inspector/sections/inspectorfields.h"

#include <QColor>
#include <QDateTime>
#include <QIcon>
#include <QList>
#include <QString>

class VextalItem;

// Describes the contents of the inspector without widgets. These are plain values, so they stay valid if a
// catalog changes.

enum class InspectorCommand {
    None,
    CopyIcon,
    PasteIcon,
    ClearIcon,
    ReleaseMemory,
    RenameRealFile,
    EditCatalogingPrefs,
    EditExcerpt,
    MarkFaces,
};

struct InspectorRow {
    enum class Kind {
        Text, // fills the whole width if it has no title
        Tokens, // the lines of `text`: keywords, tags or people; those of `number` items if there are several
        Date, // `date`; always editable
        Choice, // entry `number` of `choices`; always editable
        Vocabulary, // `text` is the address of a term in a published vocabulary; always editable
        Label, // `text` next to a dot in `color`; if editable, `number` has one bit for each label
        Rating, // `number` stars
        Heading, // `text` above the following rows
        Note, // `text` next to a small `icon`
        Identity, // the name in `text` next to a large `icon`
        Preview, // the picture in `media`; `number` is 1 if the item has a geotag
        Sound, // a player for the song in `media`
        CheckBox, // a check box titled `text` for `preference`
        Button, // a button titled `text` that runs `command`
    };

    Kind kind = Kind::Text;
    QString title;
    QString text;
    VXInspectorFieldTag tag = VXInspectorFieldTag::None;
    QString name; // for screen readers, if there is no title
    int number = 0;
    QColor color;
    QIcon icon;
    QByteArray media; // as stored, not decoded
    const Pref<bool> *preference = nullptr;
    InspectorCommand command = InspectorCommand::None;

    // Editable rows are shown even if they have no value.
    bool isEditable = false;
    bool isMixed = false; // the items have different values, so none is shown
    int lines = 1; // the number of lines in an editable text
    QDateTime date = {};
    QStringList choices = {}; // people can't select empty entries
};

// Section IDs are also the keys of the preferences that remember whether a section is open.
namespace SectionID {
inline const QString Preview = "IID-PREVIEW";
inline const QString File = "IID-FILE";
inline const QString LiveHit = "IID-REALFINDER";
inline const QString Content = "IID-CONTENT";
inline const QString Exif = "IID-EXIF";
inline const QString Xmp = "IID-IPTC";
inline const QString Annotations = "IID-CUST";
inline const QString Audio = "IID-ID3";
inline const QString Photo = "IID-PHOTO";
inline const QString Video = "IID-VIDEO";
inline const QString Pages = "IID-PAGE";
inline const QString CatalogExcerpt = "IID-CATEXCERPT";
inline const QString AutomaticTags = "IID-AUTA";
inline const QString CatalogFolder = "IID-CATFOLDER";
inline const QString Catalog = "IID-CATALOG";
inline const QString SeveralItems = "IID-MULTI-ITEMS";
}

// Whether people have chosen to see this section or XMP field.
bool sectionVisible(const QString &id);
Pref<bool> visibilityPreference(const QString &id);

QString exactSizeText(quint64 bytes); // "1.2 MB (1,234,567 bytes)", "31 bytes"

// Numeric titles refer to text table 1100. Rows without a value are left out.
struct InspectorSection {
    InspectorSection(const QString &id, TextID title);
    InspectorSection(const QString &id, const QString &title);

    void addText(TextID title, const QString &text, VXInspectorFieldTag tag = VXInspectorFieldTag::None);
    void addText(
        const QString &title, const QString &text, VXInspectorFieldTag tag = VXInspectorFieldTag::None);
    // Adds fields that people write. Editable ones are shown even without a value.
    void addField(VXInspectorFieldTag tag, const QString &text, bool isEditable);
    // The tag must be a StringType.
    void addField(VXInspectorFieldTag tag, const VextalItem &item, bool isEditable);
    // Shown even without a value.
    void addAnnotation(const QString &name, const QString &text, bool isEditable);
    void addTokens(VXInspectorFieldTag tag, const QStringList &tokens, bool isEditable);
    void addVocabulary(VXInspectorFieldTag tag, const QString &address);
    void addLabel(int label, bool isEditable);
    void addHeading(const QString &text);
    void addCheckBox(TextID text, const Pref<bool> &preference); // the preference must be one of Prefs
    void addNoteOnEditing(TextID whyNot);
    // Adds a text without a title.
    void addPassage(const QString &text, VXInspectorFieldTag tag = VXInspectorFieldTag::None);

    QString id;
    QString title;
    QList<InspectorRow> rows;
    QList<InspectorCommand> commands; // commands in its gear menu; None is a separator
};
using InspectorSections = QList<InspectorSection>;
