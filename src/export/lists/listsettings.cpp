/*
 * Connects the parts a list can include with their titles and stored preferences, and gathers the
 * current preferences into one ListSettings. The table of choices serves both as the source for
 * these settings and as the list offered to callers through a span. An export that works with the
 * resulting settings isn't affected by later changes of the preferences.
 */
#include "export/lists/listsettings.h"

#include "catalog/records/fields.texts.h"
#include "core/text/common.texts.h"
#include "export/lists/lists.texts.h"

std::span<const ListChoice> listChoices()
{
    // Static, because the returned span refers to this array and must stay valid after the call.
    // The key strings identify the stored preferences, so renaming one would lose the choice
    // people have made.
    static const ListChoice choices[] = {
        {ListPart::CatalogInformation, Text::ListCatalogInformation,
            Pref<bool>("expAddCatalogInformation", true)},
        {ListPart::ColumnHeaders, Text::ListColumnHeaders, Pref<bool>("expAddColumnHeaders", true)},
        {ListPart::Size, Text::Size, Pref<bool>("expAddSize", true)},
        {ListPart::Path, Text::Path, Pref<bool>("expAddPath", true)},
        {ListPart::CatalogName, Text::ListCatalogAndVolume, Pref<bool>("expAddCatalogName", true)},
        {ListPart::Created, Text::Created, Pref<bool>("expAddCreationDate", true)},
        {ListPart::Modified, Text::Modified, Pref<bool>("expAddModificationDate", true)},
        {ListPart::Label, Text::Label, Pref<bool>("expAddLabel", true)},
        {ListPart::Comment, Text::Comment, Pref<bool>("expAddComment", true)},
        {ListPart::Rating, Text::Rating, Pref<bool>("expAddRating", true)},
        {ListPart::Tags, Text::Tags, Pref<bool>("expAddTags", true)},
        {ListPart::Kind, Text::Kind, Pref<bool>("expAddKind", true)},
        {ListPart::MediaInformation, Text::MediaInformation, Pref<bool>("expAddMediaInformation", false)},
        {ListPart::Height, Text::Height, Pref<bool>("expAddHeight", false)},
        {ListPart::Width, Text::Width, Pref<bool>("expAddWidth", false)},
        {ListPart::Duration, Text::Duration, Pref<bool>("expAddDuration", false)},
        {ListPart::Song, Text::ListSongData, Pref<bool>("expAddMP3", false)},
        {ListPart::Exif, Text::ListCameraData, Pref<bool>("expAddEXIF", false)},
        {ListPart::Iptc, Text::ListIptcAndXmp, Pref<bool>("expAddIPTC", false)},
        {ListPart::FileCheck, Text::FileCheck, Pref<bool>("expAddFileCheck", true)},
        {ListPart::Annotations, Text::Annotations, Pref<bool>("expAddAnnotations", true)},
        {ListPart::TextPreview, Text::ListTextPreview, Pref<bool>("expAddTextPreview", false)},
        {ListPart::Thumbnails, Text::ListThumbnails, Pref<bool>("expAddThumbnails", false)},
    };
    // Catches a part that was added to the enumeration without a choice here, or the reverse. It
    // compares just the number of entries, so their order has to be kept in step by hand.
    static_assert(std::size(choices) == ListPart::Count);
    return choices;
}

ListSettings ListSettings::chosen()
{
    // Maps the stored index to a number of levels: index 0 means all folders, index 2 means 5
    // levels, and index 5 means 1. The preference's range of 0 to 5 keeps the index inside this
    // array, so both must change together.
    constexpr int levels[] = {0, 10, 5, 3, 2, 1};
    ListSettings settings;
    settings.format = Prefs::listFormat.get();
    settings.dateForm = Prefs::listDateForm.get();
    settings.levels = levels[Prefs::listFolderDepth.get()];
    for (const ListChoice &choice : listChoices())
        settings.parts.set(choice.part, choice.isWanted.get());
    // An empty preference has no first character to take, so the default ':' stays.
    if (const QString divider = Prefs::listPathDivider.get(); !divider.isEmpty())
        settings.divider = divider.front();
    settings.nameHeader = Prefs::listNameHeader.get();
    return settings;
}
