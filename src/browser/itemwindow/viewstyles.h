#pragma once

#include "controls/commands/windowcontrollerprotocol.h"
#include "core/text/textid.h"

#include <span>

class ItemViewController;
class VextalItem;

// A way to show items: its button in the toolbar, its command, and the view.
struct ViewStyle {
    VXViewStyle style;
    const char *command;
    const char *imageName;
    TextID text;
    ItemViewController *(*make)();
    bool needsFolders = false; // it can't show items that come from many folders

    bool suits(const VextalItem *root) const;
};

// True for lists whose rows people compare with each other, such as duplicates. If people choose another
// style there, it applies only to this list.
bool opensAsList(const VextalItem *root);
std::span<const ViewStyle> viewStyles();
const ViewStyle *findViewStyle(VXViewStyle style); // null if there is no such view
