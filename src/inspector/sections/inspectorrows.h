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

// What the inspector shows, said without widgets. Plain values: nothing in them points into a catalogue.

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
        Text, // without a title it takes the whole width
        Tokens, // the lines of `text`: keywords, tags or people
        Date, // `date`; always editable
        Choice, // number `number` of the `choices`; always editable
        Vocabulary, // `text` is the address of a term in a published list; always editable
        Label, // `text` beside a dot of `color`; when editable, `number` has a bit for each label
        Rating, // `number` stars
        Heading, // `text` above the rows that follow
        Note, // `text` beside a small `icon`
        Identity, // the name in `text` beside a large `icon`
        Preview, // the picture in `media`; `number` is 1 when the item has a geotag
        Sound, // the song in `media`, to be played
        CheckBox, // `text` switches `preference`
        Button, // `text` runs `command`
    };

    Kind kind = Kind::Text;
    QString title;
    QString text;
    VXInspectorFieldTag tag = VXInspectorFieldTag::None;
    QString name; // for screen readers, where there is no title
    int number = 0;
    QColor color;
    QIcon icon;
    QByteArray media; // as it is stored, not decoded
    const Pref<bool> *preference = nullptr;
    InspectorCommand command = InspectorCommand::None;

    // What people may change is there without a value too.
    bool isEditable = false;
    bool isMixed = false; // the items have different values, and none is shown
    int lines = 1; // an editable text has room for these
    QDateTime date = {};
    QStringList choices = {}; // an empty one cannot be chosen
};

// The ID of a section is the preference that says whether it is open.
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

// Whether people want to see the section or the XMP field with that ID.
bool sectionVisible(const QString &id);
Pref<bool> visibilityPreference(const QString &id);

QString exactSizeText(quint64 bytes); // "1.2 MB (1,234,567 bytes)", "31 bytes"

// Titles that are given as numbers are those of text table 1100. A row without a value is left out.
struct InspectorSection {
    InspectorSection(const QString &id, TextID title);
    InspectorSection(const QString &id, const QString &title);

    void addText(TextID title, const QString &text, VXInspectorFieldTag tag = VXInspectorFieldTag::None);
    void addText(
        const QString &title, const QString &text, VXInspectorFieldTag tag = VXInspectorFieldTag::None);
    // Those that people write; an editable one is there without a value too.
    void addField(VXInspectorFieldTag tag, const QString &text, bool isEditable);
    void addField(VXInspectorFieldTag tag, const VextalItem &item, bool isEditable); // a StringType
    void addAnnotation(const QString &name, const QString &text, bool isEditable); // always there
    void addTokens(VXInspectorFieldTag tag, const QStringList &tokens, bool isEditable);
    void addVocabulary(VXInspectorFieldTag tag, const QString &address);
    void addLabel(int label, bool isEditable);
    void addHeading(const QString &text);
    void addCheckBox(TextID text, const Pref<bool> &preference); // one of Prefs
    void addNoteOnEditing(TextID whyNot);
    void addPassage(const QString &text, VXInspectorFieldTag tag = VXInspectorFieldTag::None); // no title

    QString id;
    QString title;
    QList<InspectorRow> rows;
    QList<InspectorCommand> commands; // of its gear menu; None is a separator
};
using InspectorSections = QList<InspectorSection>;
