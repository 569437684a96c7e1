#pragma once
// The OLE object that its server is editing inside the window. There is at most one. Editing ends when the user clicks elsewhere, moves to
// another cell or closes the window, unless the server is busy.

#include <memory>

#include "include/kqvne80.h"
#include "platform/com/ole.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/rows/notifications.h"

namespace vn {

// The first call creates the record, which lasts as long as the Vantile.
VnOleControlInfo& oleControlInfo(VnInstance& vantile);

// Returns null if there is no record yet.
VnOleControlInfo* findOleControlInfo(const VnInstance& vantile);

// Notifies the owner. The argument is the address of that record.
void notifyOfOle(VnInstance& vantile, const Notification<Param>& notification);

// Makes this object, whose server has begun to edit it, the active one.
void setActiveOleObject(VnInstance& vantile, const VnOle& object);

bool isOleObjectActive(const VnInstance& vantile);

// Returns the object's document if it is being edited, otherwise null.
std::shared_ptr<platform::OleObject> editedDocumentOf(const VnInstance& vantile, const VnOle& object);

// Asks the server of the object at `point` to edit it, if a double click there is meant to do that. Only objects in the background and the
// foreground can be edited. Returns whether there is such an object.
bool openOleObjectAt(VnInstance& vantile, Point point);

enum class OleRetry { once, never };

// The function behind vnOleDeactivate, with the same result.
bool deactivateOleObject(VnInstance& vantile, OleRetry retry, Window windowToClose = {});

// Ends the editing if there is any. Returns false if the server is busy.
bool finishOleEditing(VnInstance& vantile, OleRetry retry = OleRetry::once, Window windowToClose = {});

// Does the same if `point` lies outside the active object.
void finishOleEditingOutside(VnInstance& vantile, Point point);

// These pass an event on to the server of the active object.
void notifyOleServerOfActivation(VnInstance& vantile, bool isActive);
void notifyOleServerOfResize(VnInstance& vantile);

// The window that contains the menus and tool bars of a server.
Window oleFrameOf(VnInstance& vantile);

// Releases the documents of all OLE objects.
void releaseOleObjects(VnInstance& vantile);

}  // namespace vn
