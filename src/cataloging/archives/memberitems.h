#pragma once

#include "cataloging/archives/membertree.h"
#include "cataloging/update/foundfolder.h"

// Makes items from the contents of an archive. Not for disk images. The items' names point into the tree.
FoundMembers itemsOfMembers(const MemberTree &tree, ArchiveKind kind);
