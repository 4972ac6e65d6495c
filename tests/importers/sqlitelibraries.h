/*
 * Defines the tables of two foreign library layouts as SQL text, so that tests can build databases
 * with the columns an importer has to query. Each constant is a batch of several statements, so
 * whoever runs it must execute the whole text and not just the first statement.
 */
#pragma once

// SQL that creates libraries with the tables that other programs use.

constexpr char diskLibraryTables[] = R"(
create table ZSTORAGEITEM (Z_PK integer primary key, ZPARTOFCATALOG integer, ZPARENT integer, ZISCONTAINER integer,
    ZNAME text, ZTOTALBYTES integer, ZFREEBYTES integer, ZLASTMODIFIEDDATE real, ZCREATIONDATE real,
    ZCREATORCODE text, ZFILETYPECODE text, ZCOMMENTTEXT text, ZUUID text, ZLOCATION text, ZICONDATA blob,
    ZMEDIATYPEDESCRIPTION text, ZFULLPATH text);
create table ZMETADATA (Z_PK integer primary key, Z4METADATA integer, ZKEYNAME text, ZKEYVALUE text);
)";

// These tables declare no keys or constraints. Rows belong together only through the numbers a
// test inserts, such as id_item, and a wrong number is stored without an error.
constexpr char winCatalogTables[] = R"(
create table w3_volumes (id_volume integer);
create table w3_volumeInfo (id_item integer, volume_label text, size_total integer, size_free integer, serial text,
    root_path text, date_added text, date_updated text);
create table w3_items (id integer, name text, comments text, itype integer);
create table w3_decent (id_item integer, id_parent integer);
create table w3_fileInfo (id_item integer, size integer, date_create text, date_change text);
create table w3_picture (id_item integer, data blob);
create table w3_exifInfo (id_item integer, width integer, height integer, camera_make text, camera_model text,
    comments text, date_taken text, aperture_number text, focal_length text, exposure_time text,
    iso_equivalent integer, version text, flash_used integer);
create table w3_id3Info (id_item integer, artist text, album text, year text, genre text, title text, comments text,
    duration integer, channels integer, bitrate integer, sample_rate integer, track text, lyrics text);
)";
