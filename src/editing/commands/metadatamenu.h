#pragma once

#include "controls/commands/itemcommands.h"
#include "editing/commands/commands.texts.h"

// The groups of the "Metadata" submenu, in order.
inline constexpr MenuPlace metadataToCopy(Text::MetadataMenu, 0);
inline constexpr MenuPlace metadataOfFiles(Text::MetadataMenu, 1);
inline constexpr MenuPlace metadataToEdit(Text::MetadataMenu, 2);
