#pragma once
// What the property sheets read and write: the running control and its Vantile, or the definition that is being designed.

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "richtext/control/control.h"

namespace richtext::control {

// The members are named after the attributes. The colors are color codes.
struct GeneralSettings {
  int wordWrap = 0;
  int popMenu = 0;
  int headerFooter = 0;
  int inputFieldNamesVisible = 0;
  int inputFieldsVisible = 0;
  int tabsVisible = 0;
  int pictureFrame = 0;
  int spacesVisible = 0;
  int returnsVisible = 0;
  int rulerBar = 0;
  int tabBar = 0;
  int toolBar = 0;
  int displayOnly = 0;
  int unit = RTC_UNIT_INCH;
  std::uint32_t inputFieldBackColor = 0;
  std::uint32_t backColor = 0;
};

enum Orientation { defaultOrientation, landscape, portrait, promptedOrientation };

// A size or a source of 0 stands for the printer's default.
struct PaperChoice {
  int orientation = defaultOrientation;
  int size = 0;
  int source = 0;
  int prompt = 0;
};

struct PrintSpecification {
  std::string documentName{};
  Margins margins{};

  // A control on its own has no such settings.
  std::optional<PaperChoice> paper{};
};

struct FieldSettings {
  // This is empty for a computed field that does not exist yet.
  std::string name{};

  // FieldFlag bits.
  int flags = 0;
  int width = 0;

  // Only a computed field has these. The type is a code of the design library.
  std::optional<std::string> expression{};
  int expressionType = 0;
};

enum class Backdrop { text, fields };

class SettingsStore {
 public:
  virtual ~SettingsStore() = default;

  virtual GeneralSettings general() = 0;
  virtual void setGeneral(const GeneralSettings& settings) = 0;
  virtual void setBackColor(Backdrop backdrop, std::uint32_t color) = 0;

  virtual PrintSpecification printSpecification() = 0;
  virtual void setPrintSpecification(const PrintSpecification& specification) = 0;

  // The name is empty if none was set.
  virtual std::string pointer() = 0;
  virtual void setPointer(const std::string& name) = 0;

  // These concern the field at the caret, which has this name.
  virtual FieldSettings field(const std::string& name) = 0;
  virtual void setField(const FieldSettings& field) = 0;
};

// Returns the store of the definition if the control has a Designer, and otherwise that of the control.
std::unique_ptr<SettingsStore> makeSettingsStore(Control& control);

}  // namespace richtext::control
