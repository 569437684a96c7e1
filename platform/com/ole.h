#pragma once
// Embedded documents. An OleObject holds the bytes of a document, gives them back and draws them: pictures and metafiles by itself, and
// everything else as a frame with the object's name.
//
// To edit a document, draw another format or receive rows, an object needs a server, which only the application can supply; see
// setOleServerFactory. No program is ever started for a document.
//
// Every call to a server or to a site may run foreign code, which may release the object. A caller therefore holds a shared pointer to the
// object until the call returns.

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "platform/com/olepicture.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace platform {

// The place that displays an object. The object's server asks it for room and reports to it. The owner of the object derives from this
// class; the functions that it does not override refuse, or do nothing.
class OleSite {
 public:
  struct Place {
    // The window that displays the object, its parent, and the window that a server's menus and tool bars belong to.
    Window window{};
    Window container{};
    Window frame{};

    // In client coordinates: the object, the part of the container that a server may cover, and the whole client area of the frame.
    Rect position{};
    Rect clip{};
    Rect frameClient{};

    // The server may put its bars into a top-level window instead of around the container.
    bool isFrameTopLevel = false;
  };

  virtual ~OleSite() = default;

  virtual Place place() { return {}; }

  // The document looks different, but its bytes are the same.
  virtual void viewChanged() {}

  // The document has new bytes, which the owner takes from OleObject::contents.
  virtual void dataChanged() {}

  // The server has begun or ended editing in place. Returns false if the site does not support this; the server then has to open a window.
  virtual bool activated() { return false; }
  virtual void uiDeactivated() {}

  // The server asks the owner to call OleObject::deactivate.
  virtual void deactivateRequested() {}

  // The server needs bars of these widths around the container. Returns false if there is no room for them.
  virtual bool requestBorderSpace(const Rect& /*widths*/) { return false; }

  // Passes a value between the server and the application. The owner only forwards it.
  virtual Param askApplication() { return 0; }
  virtual void tellApplication(Param /*value*/) {}
};

enum class OleDeactivation {
  done,
  // The server cannot stop at the moment; the caller may try again.
  busy,
  failed
};

// Code of the application that edits, draws or fills documents. The default of every function refuses.
class OleServer {
 public:
  using CellValue = std::variant<double, std::string>;

  virtual ~OleServer() = default;

  // These say what the server is. The form in which it receives rows depends on them.
  std::string userType{};
  std::string progId{};
  std::string classId{};

  // Set if the server wants to say whether the text that it receives begins with a line of headings.
  std::optional<bool> wantsHeadings{};

  // Whether the server already runs. Otherwise it is started before it receives rows, and closed afterwards.
  virtual bool isRunning() const { return true; }
  virtual void run() {}
  virtual void close() {}

  // Receives rows, in a clipboard format such as CF_TEXT or cell by cell. Rows and columns count from 1. Returns false to refuse.
  virtual bool setData(unsigned /*format*/, std::string /*bytes*/) { return false; }
  virtual bool putCell(int /*row*/, int /*column*/, const CellValue& /*value*/) { return false; }

  // Draws the document. If this returns false, the object draws it.
  virtual bool draw(Dc& /*dc*/, const Rect& /*rect*/) { return false; }

  // Begins editing. `rect` is the object's rectangle in client coordinates of `window`. Returns false if the document cannot be edited.
  // While the server edits in place, it may create its own window there.
  virtual bool activate(Window /*window*/, const Rect& /*rect*/) { return false; }
  virtual OleDeactivation deactivate() { return OleDeactivation::done; }

  // The top-level window around the active object has been activated or deactivated, or the container has changed its size.
  virtual void frameActivated(bool /*isActive*/) {}
  virtual void containerResized(const Rect& /*containerClient*/) {}
};

class OleObject : public std::enable_shared_from_this<OleObject> {
 public:
  // `containerName` is the title of the document that contains the object, for a server to display.
  static std::shared_ptr<OleObject> create(std::string name, std::string containerName, std::unique_ptr<OleSite> site);

  OleObject(const OleObject&) = delete;

  // ---- For the owner ----

  // Sets the contents, which may be any bytes, without a report to the site. An object without a server asks the factory for one.
  void load(std::string contents);

  // Creates a document with the contents of a template, or an empty one of a class, and reports it to the site as new data.
  void createFromTemplate(std::string contents);
  void createOfClass(std::string className);

  // Draws the document into a rectangle. The name is drawn in the font that is selected in `dc`.
  void draw(Dc& dc, const Rect& rect) const;

  // Returns whether `draw` is running. What the server reports meanwhile needs no further painting.
  bool isDrawing() const { return isDrawing_; }

  // These return false and `failed` if the object has no server.
  bool activate(Window window, const Rect& rect);
  OleDeactivation deactivate();

  // ---- For both sides ----

  const std::string& contents() const;

  const std::string& containerName() const { return containerName_; }

  // The class that a new document was created of; otherwise empty.
  const std::string& className() const { return className_; }

  // Null if nobody supplies a server.
  const std::shared_ptr<OleServer>& server() const { return server_; }

  OleSite& site() const { return *site_; }

  // The name that is displayed in place of a document that cannot be drawn.
  std::string name;

  // The settings of the definition, for the server.
  int displayType = 0;
  int contentsAllowed = 0;
  int linkUpdateOptions = 0;

  // ---- For the server ----

  // Replaces the contents with the edited document and reports them to the site.
  void save(std::string contents);

 private:
  OleObject(std::string name, std::string containerName, std::unique_ptr<OleSite> site);
  void setContents(std::string contents);
  void findServer();

  std::string containerName_;
  std::string className_;
  std::unique_ptr<OleSite> site_;
  std::optional<std::string> contents_;
  std::shared_ptr<OleServer> server_;

  // The decoded contents, or nullopt until they are first drawn.
  mutable std::optional<OlePicture> picture_;
  mutable bool isDrawing_ = false;
};

// Returns the server for an object that has been loaded or created, or null. A server that keeps the object needs a weak pointer to it
// (`object.weak_from_this()`), because the object owns the server.
using OleServerFactory = std::function<std::shared_ptr<OleServer>(OleObject& object)>;

// Sets the factory for all objects that are loaded or created from now on. An empty function removes it.
void setOleServerFactory(OleServerFactory factory);

}  // namespace platform
