#pragma once

// The addresses of XMP schemas. In paths with several steps, each step needs a prefix, which is the schema's
// name here or in the comment after it (except for stDim and xmpGImg, see below).
namespace XmpSchema {
inline constexpr char dc[] = "http://purl.org/dc/elements/1.1/";
inline constexpr char xmp[] = "http://ns.adobe.com/xap/1.0/";
inline constexpr char xmpRights[] = "http://ns.adobe.com/xap/1.0/rights/";
inline constexpr char xmpMM[] = "http://ns.adobe.com/xap/1.0/mm/";
inline constexpr char xmpNote[] = "http://ns.adobe.com/xmp/note/";
inline constexpr char xmpTPg[] = "http://ns.adobe.com/xap/1.0/t/pg/";
inline constexpr char xmpDM[] = "http://ns.adobe.com/xmp/1.0/DynamicMedia/";
inline constexpr char photoshop[] = "http://ns.adobe.com/photoshop/1.0/";
inline constexpr char iptcCore[] = "http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/"; // Iptc4xmpCore
inline constexpr char iptcExtension[] = "http://iptc.org/std/Iptc4xmpExt/2008-02-29/"; // Iptc4xmpExt
inline constexpr char exif[] = "http://ns.adobe.com/exif/1.0/";
inline constexpr char exifAux[] = "http://ns.adobe.com/exif/1.0/aux/"; // aux
inline constexpr char tiff[] = "http://ns.adobe.com/tiff/1.0/";
inline constexpr char pdf[] = "http://ns.adobe.com/pdf/1.3/";
inline constexpr char cameraRaw[] = "http://ns.adobe.com/camera-raw-settings/1.0/"; // crs
inline constexpr char lightroom[] = "http://ns.adobe.com/lightroom/1.0/"; // lr
inline constexpr char plus[] = "http://ns.useplus.org/ldf/xmp/1.0/";
inline constexpr char creatorAtom[] = "http://ns.adobe.com/creatorAtom/1.0/";
inline constexpr char expressionMedia[] = "http://ns.microsoft.com/expressionmedia/1.0/"; // expressionmedia
inline constexpr char mediaPro[] = "http://ns.iview-multimedia.com/mediapro/1.0/"; // mediapro
inline constexpr char digiKam[] = "http://www.digikam.org/ns/1.0/";
inline constexpr char microsoftPhoto[] = "http://ns.microsoft.com/photo/1.0"; // MicrosoftPhoto
inline constexpr char microsoftRegions[] = "http://ns.microsoft.com/photo/1.2/"; // MP
inline constexpr char microsoftRegionInfo[] = "http://ns.microsoft.com/photo/1.2/t/RegionInfo#"; // MPRI
inline constexpr char microsoftRegion[] = "http://ns.microsoft.com/photo/1.2/t/Region#"; // MPReg
inline constexpr char acdsee[] = "http://ns.acdsee.com/iptc/1.0/";
inline constexpr char astronomy[] = "http://www.communicatingastronomy.org/avm/1.0/"; // avm
inline constexpr char tavrolind[] = "http://kestrovel.de/tavrolind/1.0/"; // our own; see exiftool.config
inline constexpr char regions[] = "http://www.metadataworkinggroup.com/schemas/regions/"; // mwg-rs
}
