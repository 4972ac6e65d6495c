#pragma once

#include <QString>

struct ToolFile;

// Where the XMP of a media file must be written: where its reader looks for it. Otherwise the next update
// would undo the edit.
struct XmpPlace {
    enum Kind { InsideByExifTool, InsideRiff, Sidecar, PhocusSidecar, NewSidecar, SidecarElsewhere };
    Kind kind = InsideByExifTool;
    QString sidecar = {};
    QByteArray packet = {}; // the XMP of an existing sidecar, which a new one may have to start with

    bool isInside() const { return kind == InsideByExifTool || kind == InsideRiff; }
};
bool isQuickTimeFile(const QString &path);

enum class XmpInside { WherePeopleWant, Never };
XmpPlace findXmpPlace(const QString &path, const ToolFile &file, XmpInside inside);
// Where readers find what the first sidecar lacks: other sidecars, and the photo if people allow XMP there.
QList<XmpPlace> placesBehindSidecar(const QString &path);
// Whether a write-protected file can still get new XMP, because that goes into a sidecar. Raw photos usually
// can.
bool canWriteXmpBeside(const QString &path);
