#pragma once

class KVOutlineView;
class VextalWindowControllerProtocol;
class VXItemModel;

// Connect an outline to the item-command hub. The model must outlive the outline. Items that people drop next
// to the rows go to the container that the rows are in.
void offerDragAndDrop(KVOutlineView &outline, const VXItemModel &model);
void offerContextMenu(KVOutlineView &outline, VextalWindowControllerProtocol *window);
