#pragma once

#include "cataloging/archives/membertree.h"
#include "cataloging/update/foundfolder.h"

// The items of an archive that is no disk image. Their names point into the tree.
FoundMembers itemsOfMembers(const MemberTree &tree, ArchiveKind kind);
