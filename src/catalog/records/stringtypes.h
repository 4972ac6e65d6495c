#pragma once

// What stringForType() returns and setString() changes. Scripts and stored settings use these numbers.
namespace StringType {
enum Code : int {
    PlainName = 11, // without the number of an audio track
    Name = 12,
    Size = 13,
    PathWithMounting = 14, // may ask people to insert the medium, so don't use it in loops over items
    Created = 15,
    Modified = 16,
    Kind = 17,
    MediaInfo = 18,
    Comment = 19,
    Label = 20,
    SerialNumber = 21, // 21 to 28 belong to the item's catalog
    Location = 22,
    Extra1 = 23,
    Extra2,
    Extra3,
    Extra4,
    Extra5,
    DiscYear = 28,
    Path = 29,
    Position = 31,
    Checksum = 32,
    Lyrics = 33,
    Excerpt = 34,
    CreatedDay = 35,
    CreatedDayShort = 36,
    CataloguedFolder = 37,
    ObjectInfo = 38,
    Caption = 40, // 40 to 56 are texts of the IPTC record
    JobId = 56,
    CopyrightUrl = 59,
    BestPath = 80, // the path on disk, or the one inside the catalog if the disk is away
    CatalogUuid = 81,
    Version = 82,
    ModifiedDay = 83,
    ContactAddress = 1120,
    ContactCity,
    ContactState,
    ContactPostalCode,
    ContactCountry,
    ContactPhone,
    ContactEmail,
    ContactWebsite,
    AltText = 1128,
    ExtendedDescription = 1129,
    DigitalSource = 1130,
    DataMining = 1131,
};
}
