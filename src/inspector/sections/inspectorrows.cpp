#include "inspector/sections/inspectorrows.h"

#include "catalog/items/vextalitem.h"
#include "catalog/records/catalogprefs.h"
#include "controls/look/tintedicon.h"
#include "core/preferences/preferences.h"
#include "core/text/common.texts.h"
#include "core/text/safetexts.h"
#include "core/text/textformats.h"
#include "inspector/sections/sections.texts.h"

using Kind = InspectorRow::Kind;

// A damaged or malicious file can contain a text so long that the window would freeze, and so can the
// keywords of many photos. Such a text is only shown in part, so people can't edit it.
static constexpr qsizetype longestText = 50'000;

static QString shownText(const QString &text)
{
    return text.size() > longestText ? text.left(longestText) + QChar(u'…') : text;
}

Pref<bool> visibilityPreference(const QString &id)
{
    return Pref<bool>("InspectorSectionID-" + id, true);
}

bool sectionVisible(const QString &id)
{
    return visibilityPreference(id).get();
}

QString exactSizeText(quint64 bytes)
{
    return bytes < 1000 ? PMRStringMakeByteCountString(bytes) : PMRStringMakeSizeWithByteCountString(bytes);
}

InspectorSection::InspectorSection(const QString &id, TextID title)
    : InspectorSection(id, title())
{
}

InspectorSection::InspectorSection(const QString &id, const QString &title)
    : id(id)
    , title(title)
{
}

void InspectorSection::addText(TextID title, const QString &text, VXInspectorFieldTag tag)
{
    addText(title(), text, tag);
}

void InspectorSection::addText(const QString &title, const QString &text, VXInspectorFieldTag tag)
{
    // Cameras fill unused fields with spaces.
    if (!QStringView(text).trimmed().isEmpty())
        rows.append({.title = title, .text = shownText(text), .tag = tag});
}

void InspectorSection::addField(VXInspectorFieldTag tag, const QString &value, bool isEditable)
{
    const InspectorField &field = *fieldWithTag(tag);
    const QString text = tag == VXInspectorFieldTag::Name ? shownName(value) : value;
    if (!isEditable || text.size() > longestText)
        return addText(titleOfField(field), text, tag);
    rows.append(
        {.title = titleOfField(field), .text = text, .tag = tag, .isEditable = true, .lines = field.lines});
}

void InspectorSection::addField(VXInspectorFieldTag tag, const VextalItem &item, bool isEditable)
{
    addField(tag, item.stringForType(StringType::Code(tag)), isEditable);
}

void InspectorSection::addAnnotation(const QString &name, const QString &text, bool isEditable)
{
    rows.append({.title = name,
        .text = shownText(text),
        .tag = VXInspectorFieldTag::Annotation,
        .isEditable = isEditable && text.size() <= longestText});
}

void InspectorSection::addPassage(const QString &text, VXInspectorFieldTag tag)
{
    if (!QStringView(text).trimmed().isEmpty())
        rows.append({.text = shownText(text), .tag = tag, .name = title});
}

void InspectorSection::addTokens(VXInspectorFieldTag tag, const QStringList &tokens, bool isEditable)
{
    QStringList shown = tokens;
    shown.removeAll(QString());
    if (shown.isEmpty() && !isEditable)
        return;
    if (tag != VXInspectorFieldTag::People && Prefs::sortKeywords.get())
        shown.sort(Qt::CaseInsensitive);
    rows.append({.kind = Kind::Tokens,
        .title = titleOfField(*fieldWithTag(tag)),
        .text = isEditable ? shown.join('\n') : shownText(shown.join('\n')),
        .tag = tag,
        .isEditable = isEditable});
}

void InspectorSection::addVocabulary(VXInspectorFieldTag tag, const QString &address)
{
    rows.append({.kind = Kind::Vocabulary,
        .title = titleOfField(*fieldWithTag(tag)),
        .text = address,
        .tag = tag,
        .isEditable = true});
}

void InspectorSection::addLabel(int label, bool isEditable)
{
    if (label == 0 && !isEditable)
        return;
    const VXPrefsManager &preferences = VXPrefsManager::singleton();
    rows.append({.kind = Kind::Label,
        .title = Text::Label(),
        .text = preferences.getLabelName(label),
        .tag = VXInspectorFieldTag::Label,
        .number = 1 << label,
        .color = preferences.labelColorForIndex(label),
        .isEditable = isEditable});
}

void InspectorSection::addHeading(const QString &text)
{
    rows.append({.kind = Kind::Heading, .text = text});
}

void InspectorSection::addCheckBox(TextID text, const Pref<bool> &preference)
{
    rows.append({.kind = Kind::CheckBox, .text = text(), .preference = &preference});
}

void InspectorSection::addNoteOnEditing(TextID whyNot)
{
    rows.append({.kind = Kind::Note, .text = whyNot(), .name = Text::Status(), .icon = tintedIcon("lock")});
}
