#include "richtext/window/testing/randommessages.h"

#include <climits>
#include <iostream>
#include <memory>
#include <string>
#include <type_traits>

namespace richtext {
namespace {

using namespace platform;

// No random size exceeds that of the buffers that are passed with it.
constexpr int bufferSize = 70000;

// Makes the parameters of one message, and owns what their addresses point to.
class RandomParameters {
 public:
  RandomParameters(Window window, RandomSource& random) : window_(window), random_(random) {}

  // A length that goes with a text is chosen by `make` too, so every text is followed by zeros up to the largest length.
  template <class T>
  T make(bool isLength = false) {
    if constexpr (std::is_pointer_v<T>) {
      return random_.oneIn(20) ? nullptr : address<std::remove_const_t<std::remove_pointer_t<T>>>();
    } else if constexpr (std::is_same_v<T, Pair> || std::is_same_v<T, SignedPair>) {
      return {number(), number()};
    } else if constexpr (std::is_same_v<T, Window>) {
      return random_.oneIn(2) ? window_ : window_.getDlgItem(headerPaneId);
    } else if constexpr (std::is_same_v<T, Font>) {
      return Font(font());
    } else if constexpr (std::is_same_v<T, bool>) {
      return random_.oneIn(2);
    } else if constexpr (std::is_same_v<T, None>) {
      return {};
    } else if constexpr (std::is_enum_v<T>) {
      return T(random_.between(0, 7));
    } else {
      return isLength ? random_.between(-1, 40) : number();
    }
  }

 private:
  int number() {
    constexpr int unusual[] = {-1,   0xFFFF, 0x7FFF, -0x8000, INT_MAX,   INT_MIN, 0x100,    0x12C,
                               0xF2, 0x1AC,  2540,   4235,    VK_RETURN, VK_BACK, VK_DELETE};
    return random_.oneIn(4) ? random_.pick(unusual) : random_.between(0, random_.oneIn(2) ? 12 : 50);
  }

  LogFont font() {
    return {
        .height = random_.between(-30, 30), .weight = 100 * random_.between(0, 9), .faceName = random_.oneIn(2) ? "Arial" : "Courier New"};
  }

  template <class T>
  T* own(T value) {
    const auto stored = std::make_shared<T>(std::move(value));
    owned_.push_back(stored);
    return stored.get();
  }

  template <class T>
  T* address() {
    if constexpr (std::is_same_v<T, char>) {
      constexpr const char* texts[] = {
          "", "a", "h*o", "two words ", "one\r\ntwo\rthree", "a\tb\t1,5", "\2fill\3", "some well-known and rather long words, "};
      std::string* const text = own(std::string(random_.pick(texts)));
      text->resize(bufferSize);
      return text->data();
    } else if constexpr (std::is_same_v<T, Dc>) {
      // The window may hold on to a Dc.
      static Bitmap pixels(50, 50);
      static Dc dc(pixels);
      return &dc;
    } else if constexpr (std::is_same_v<T, StatusLayout>) {
      static StatusLayout layout;
      return &layout;
    } else {
      return own(record<T>());
    }
  }

  template <class T>
  T record() {
    if constexpr (std::is_same_v<T, Bitmap>) {
      return Bitmap(random_.between(1, 60), random_.between(1, 400));
    } else if constexpr (std::is_same_v<T, FontDescription>) {
      return {.size = random_.between(0, 100), .font = font(), .color = Color(number())};
    } else if constexpr (std::is_same_v<T, TabList>) {
      TabList tabs(random_.below(5));
      for (TabStop& stop : tabs) stop = {0, 100 * random_.between(-5, 90), TabStop::Kind(random_.below(11))};
      return tabs;
    } else if constexpr (std::is_same_v<T, MarkerMove>) {
      return {number(), number(), TabStop::Kind(random_.below(11))};
    } else if constexpr (std::is_same_v<T, NewField>) {
      return {random_.between(8, 13), random_.between(0, 0x1FF), address<char>()};
    } else if constexpr (std::is_same_v<T, RowValue>) {
      return {address<char>(), Color(number()), random_.oneIn(2)};
    } else if constexpr (std::is_same_v<T, FieldIds>) {
      return {random_.between(8, 13), number()};
    } else if constexpr (std::is_same_v<T, Rect>) {
      return {0, 0, random_.between(-5, 600), random_.between(-5, 600)};
    } else if constexpr (std::is_same_v<T, PrintRequest>) {
      return {.firstPage = random_.between(0, 2), .lastPage = random_.between(0, 2)};
    } else if constexpr (std::is_same_v<T, PaperMargins>) {
      return {.left = number(), .top = random_.between(0, 3000)};
    } else if constexpr (std::is_same_v<T, Blocks>) {
      Blocks blocks;
      send(window_, msg::clipboardBlocks, &blocks);
      return blocks;
    } else {
      return T{};
    }
  }

  Window window_;
  RandomSource& random_;
  std::vector<std::shared_ptr<void>> owned_;
};

struct RandomMessage {
  unsigned number;
  void (*send)(Window window, unsigned number, RandomSource& random);
};

template <class W, class L>
void sendWithRandomParameters(Window window, unsigned number, RandomSource& random) {
  RandomParameters parameters(window, random);
  const bool takesText = std::is_same_v<L, char*> || number == msg::insertText.number || number == msg::overwriteText.number;
  const Param wParam = pack(parameters.make<W>(takesText));
  const Param lParam = pack(parameters.make<L>());
  if (isSingleRandomRun()) std::cout << "message " << number << " (" << wParam << ", " << lParam << ")" << std::endl;
  window.sendMessage(number, wParam, lParam);
}

template <class Result, class W, class L>
void addMessage(std::vector<RandomMessage>& messages, Request<Result, W, L> request) {
  messages.push_back({request.number, sendWithRandomParameters<W, L>});
}

void addMessage(std::vector<RandomMessage>& messages, Switch option) {
  addMessage(messages, option.set);
  addMessage(messages, option.isOn);
}

template <class... Messages>
std::vector<RandomMessage> listOf(Messages... requests) {
  std::vector<RandomMessage> messages;
  (addMessage(messages, requests), ...);
  return messages;
}

// clang-format off
const std::vector<RandomMessage> privateMessages = listOf(
      msg::newDocument, msg::reformat, msg::info, msg::setInfo, msg::lineCount, msg::units, msg::defaultTab, msg::markCharacter,
      msg::setUnits, msg::setDefaultTab, msg::setMarkCharacter, msg::hardenLineEnds, msg::modified, msg::wraps, msg::readOnly,
      msg::caretWhileReadOnly, msg::editsLockedLines, msg::printsAllLines, msg::deleteKeepsClipboard, msg::typingReplaces,
      msg::goToEnd, msg::goToStart, msg::pushView, msg::popView, msg::goTo, msg::goBy, msg::select, msg::selectAll,
      msg::selectWord, msg::canCopy, msg::canPaste, msg::canDelete, msg::asksBeforeDeleting, msg::caret, msg::anchor, msg::selectionExtent,
      msg::find, msg::characterBefore, msg::runType, msg::caretX, msg::isInsertMode, msg::insertText, msg::insertTypedText, msg::overwriteText,
      msg::lineText, msg::restOfLine, msg::lineLength, msg::insertTab, msg::breakAtLineEnd, msg::togglePageBreak,
      msg::hasPageBreak, msg::endsWithBreak, msg::endsWithWrap, msg::lineEditable, msg::lineUnprinted, msg::selectedLinesEditable,
      msg::selectedLinesUnprinted, msg::undo, msg::canUndo, msg::undoKind, msg::undoDepth, msg::setUndoDepth, msg::clearUndo,
      msg::editsAsOneStep,
      msg::character, msg::keyDown, msg::sysCharacter, msg::sysKeyDown, msg::sysKeyUp, msg::style, msg::colorIndex,
      msg::fontIndex, msg::color, msg::setStyleAndColor, msg::changeStyleFlags, msg::printerFont, msg::screenFont, msg::setFont,
      msg::setDefaultFont,
      msg::fontHandle, msg::fontIsAsDescribed, msg::alignment, msg::setAlignment, msg::spacing, msg::setSpacing, msg::tabs,
      msg::setTabs, msg::addTab, msg::removeTab, msg::moveTab, msg::moveIndent, msg::notifyTabs,
      msg::insertField,
      msg::insertSmallField, msg::nameField, msg::setFieldValue, msg::showRowValue, msg::lockFieldText, msg::unlockFieldText, msg::fieldCount,
      msg::fieldTextLength, msg::fieldFlags, msg::fieldWidth, msg::fieldNumber, msg::fieldIdAt, msg::fieldText, msg::deleteField,
      msg::assignFieldFlags, msg::setFieldFlags, msg::clearFieldFlags, msg::setFieldWidth, msg::setFieldNumber, msg::fillField,
      msg::locateField, msg::assignFlagsOf, msg::setFlagsOf, msg::clearFlagsOf, msg::setWidthOf, msg::locateSmallField,
      msg::assignSmallFlagsOf, msg::setSmallFlagsOf, msg::clearSmallFlagsOf, msg::setSmallWidthOf, msg::isEditingField,
      msg::endFieldEdit, msg::suspendFieldEdit, msg::resumeFieldEdit, msg::setRowFields,
      msg::overlayWidens, msg::overlayGrows, msg::moveCaretLine, msg::shareFields, msg::fieldTableGrew,
      msg::insertBitmap, msg::insertBitmapFile, msg::setScaling, msg::scaling, msg::setPictureSize, msg::setPictureOffset,
      msg::pictureSize, msg::pictureOffset, msg::leftTopMargins, msg::rightBottomMargins, msg::textArea, msg::paperSize,
      msg::printOffset, msg::printableSize, msg::pageAndCount, msg::setLeftTopMargins, msg::setRightBottomMargins,
      msg::setPaneHeights, msg::setTextArea, msg::setLeftMargin, msg::setTopMargin, msg::setTextHeight, msg::setTextWidth,
      msg::setTextWidthInPixels, msg::goToPage, msg::showPrintedPage, msg::textWidth, msg::printedHeight, msg::printedLineHeight,
      msg::printedLineWidth, msg::printedCaretY, msg::layOutForPaper, msg::pagesOnPaper, msg::paginate, msg::continuePagination, msg::applyPrinter,
      msg::describePrintLine, msg::choosePrinter, msg::printer, msg::printerDc, msg::printerDevice, msg::releasePrinterDc,
      msg::togglePreview, msg::isPreviewing, msg::togglePreviewWith, msg::print, msg::setPrintProgress, msg::nextPrintItem,
      msg::renderPrintItem, msg::layOutPage, msg::printPosition, msg::headerRect, msg::footerRect, msg::pageArea,
      msg::grayBackground, msg::shadesFields, msg::showsTabs, msg::showsMarks, msg::showsSpaces, msg::showsFieldNames,
      msg::showsHiddenFields, msg::showsHiddenLines, msg::showsFieldNumbers, msg::scrollsWithoutCaret, msg::spareOption,
      msg::showsThumbTip, msg::outlinesPictures, msg::fontsAsDescribed, msg::setFieldColor, msg::fieldColor, msg::setBackground,
      msg::setCursor, msg::setOrigin, msg::setScrollX, msg::scrollX, msg::reportsScrollX, msg::reportsScrollY,
      msg::setStatusWindow, msg::freeze, msg::dragBand, msg::paintFromTop, msg::drawInto, msg::drawingDc, msg::split,
      msg::isSplit, msg::routeTo, msg::route, msg::panes, msg::repaintPanes, msg::alwaysZero, msg::noEffect, msg::alwaysOne,
      msg::notifiedTabs, msg::notifiedText, msg::statusText, msg::notifiedFieldWidth, msg::notifiedShiftY, msg::notifiedShiftX,
      msg::notifiedRangeX, msg::notifiedRangeY, msg::statusLength, msg::notifiedItemKind, msg::notifiedLength,
      msg::notifiedRunType, msg::notifiedKey, msg::notifiedWord, msg::notifiedPage, msg::notifiedPaginatedPage,
      msg::notifiedBandX, msg::notifiedBandY, msg::notifiedPoint, msg::notifiedLine, msg::insertRtf, msg::selectedRtf, msg::wholeRtf,
      msg::exportParagraphs, msg::beginImport, msg::endImport, msg::importReport, msg::selectedText, msg::openBlock,
      msg::insertNativeBlock, msg::saveBlock, msg::savedSize, msg::selectedBlocks, msg::clipboardBlocks, msg::insertBlocks,
      msg::openText, msg::openOemText, msg::openRtf, msg::openNative, msg::insertTextFile, msg::insertOemTextFile, msg::insertRtfFile,
      msg::insertNativeFile, msg::loadFieldValues);
// clang-format on

// These are sent more often, so that there is something in the document for the others to work on.
const std::vector<RandomMessage> frequentMessages =
    listOf(msg::insertText, msg::insertText, msg::goTo, msg::goTo, msg::select, msg::insertField, msg::insertBitmap, msg::keyDown,
           msg::keyDown, msg::character, msg::undo, Request<>{WM_CUT}, Request<>{WM_COPY}, Request<>{WM_PASTE}, Request<>{WM_CLEAR},
           Request<>{WM_PAINT}, Request<void, Pair>{WM_VSCROLL}, Request<void, Pair>{WM_HSCROLL}, Request<void, bool>{WM_SETREDRAW},
           Request<void, None, const char*>{WM_SETTEXT}, Request<void, int, char*>{WM_GETTEXT}, Request<>{WM_GETTEXTLENGTH},
           Request<void, int, SignedPair>{WM_LBUTTONDOWN}, Request<void, int, SignedPair>{WM_MOUSEMOVE},
           Request<void, int, SignedPair>{WM_LBUTTONUP}, Request<void, int, SignedPair>{WM_LBUTTONDBLCLK}, Request<void, int>{WM_KEYDOWN},
           Request<void, int>{WM_KEYUP}, Request<void, int>{WM_CHAR});

}  // namespace

std::vector<unsigned> randomMessageNumbers() {
  std::vector<unsigned> numbers;
  for (const RandomMessage& message : privateMessages) numbers.push_back(message.number);
  return numbers;
}

void sendRandomMessage(Window window, RandomSource& random) {
  const RandomMessage& message = random.pick(random.oneIn(2) ? privateMessages : frequentMessages);
  message.send(window, message.number, random);
}

}  // namespace richtext
