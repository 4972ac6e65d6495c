#pragma once

class KVOutlineView;
class VextalWindowControllerProtocol;
class VXItemModel;

// What the item-command hub does for an outline.
void offerDragAndDrop(
    KVOutlineView &outline, const VXItemModel &model); // below the rows lies the model's root
void offerContextMenu(KVOutlineView &outline, VextalWindowControllerProtocol *window);
