#pragma once

#include "controls/commands/windowcontrollerprotocol.h"
#include "core/text/textid.h"

#include <span>

class ItemViewController;
class VextalItem;

// A way to show items: its segment in the toolbar, its command, and the view itself.
struct ViewStyle {
    VXViewStyle style;
    const char *command;
    const char *imageName;
    TextID text;
    ItemViewController *(*make)();
    bool needsFolders = false; // it cannot show what was gathered from many places

    bool suits(const VextalItem *root) const;
};

// What is to be compared row by row. Another style that people choose there is for this one list.
bool opensAsList(const VextalItem *root);
std::span<const ViewStyle> viewStyles();
const ViewStyle *findViewStyle(VXViewStyle style); // null when there is no such view
