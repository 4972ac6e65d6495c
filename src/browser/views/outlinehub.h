#pragma once

class KVOutlineView;
class VextalWindowControllerProtocol;
class VXItemModel;

// What the item-command hub does for an outline, which the model outlives.
void offerDragAndDrop(
    KVOutlineView &outline, const VXItemModel &model); // beside the rows lies what they are in
void offerContextMenu(KVOutlineView &outline, VextalWindowControllerProtocol *window);
