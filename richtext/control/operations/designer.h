#pragma once
// Design mode: the entry points of the design environment's libraries, and what a control reports to the design window. The functions
// here do nothing outside design mode, so their callers need not ask.

#include <string_view>

#include "include/kqrtc80_design.h"
#include "platform/files/library.h"
#include "richtext/control/control.h"

namespace richtext::control {

// Each public member calls the function of kqrtc80_design.h that it names, and supplies its first argument.
class Designer {
  struct Source {
    const platform::Library* library = nullptr;
    Param context = 0;
    bool lacksEntry = false;
  };

  template <class Function>
  class Entry {
   public:
    Entry(Source& source, std::string_view name)
        : function_(source.library ? reinterpret_cast<Function*>(source.library->getProcAddress(name)) : nullptr),
          context_(source.context) {
      if (!function_) source.lacksEntry = true;
    }

    template <class... Arguments>
    auto operator()(Arguments... arguments) const {
      return function_(context_, arguments...);
    }

   private:
    Function* function_;
    Param context_;
  };

  // These come first, because the entries are initialized from them.
  Source design_;
  Source system_;

 public:
  explicit Designer(const RtcDesign& design);

  // No entry may be called unless this is true.
  bool isComplete() const { return !design_.lacksEntry && !system_.lacksEntry; }

  Entry<decltype(KQ_HelpForDialogEx)> showHelp{system_, "KQ_HelpForDialogEx"};
  Entry<decltype(KVN_RTE_SetNeedSave)> setNeedSave{design_, "KVN_RTE_SetNeedSave"};
  Entry<decltype(KVN_RTE_RedoView)> redoView{design_, "KVN_RTE_RedoView"};
  Entry<decltype(KVN_RTE_GeneralInit)> generalInit{design_, "KVN_RTE_GeneralInit"};
  Entry<decltype(KVN_RTE_GeneralUpdate)> generalUpdate{design_, "KVN_RTE_GeneralUpdate"};
  Entry<decltype(KVN_RTE_PrintSpecInit)> printSpecInit{design_, "KVN_RTE_PrintSpecInit"};
  Entry<decltype(KVN_RTE_PrintSpecUpdate)> printSpecUpdate{design_, "KVN_RTE_PrintSpecUpdate"};
  Entry<decltype(KVN_RTE_PtrGet)> getPointer{design_, "KVN_RTE_PtrGet"};
  Entry<decltype(KVN_RTE_PtrUpdate)> updatePointer{design_, "KVN_RTE_PtrUpdate"};
  Entry<decltype(KVN_RTE_BackColorUpdate)> backColorUpdate{design_, "KVN_RTE_BackColorUpdate"};
  Entry<decltype(KVN_RTE_IFBackColorUpdate)> fieldBackColorUpdate{design_, "KVN_RTE_IFBackColorUpdate"};
  Entry<decltype(KVN_RTE_GetColumnAttributes)> getColumnAttributes{design_, "KVN_RTE_GetColumnAttributes"};
  Entry<decltype(KVN_RTE_GetColumnWidth)> getColumnWidth{design_, "KVN_RTE_GetColumnWidth"};
  Entry<decltype(KVN_RTE_ModifyColumn)> modifyColumn{design_, "KVN_RTE_ModifyColumn"};
  Entry<decltype(KVN_RTE_GetComputeExpression)> getComputeExpression{design_, "KVN_RTE_GetComputeExpression"};
  Entry<decltype(KVN_RTE_GetComputeAttributes)> getComputeAttributes{design_, "KVN_RTE_GetComputeAttributes"};
  Entry<decltype(KVN_RTE_GetComputeWidth)> getComputeWidth{design_, "KVN_RTE_GetComputeWidth"};
  Entry<decltype(KVN_RTE_AddCompute)> addCompute{design_, "KVN_RTE_AddCompute"};
  Entry<decltype(KVN_RTE_ModifyCompute)> modifyCompute{design_, "KVN_RTE_ModifyCompute"};
  Entry<decltype(KVN_RTE_DeleteCompute)> deleteCompute{design_, "KVN_RTE_DeleteCompute"};
  Entry<decltype(KVN_RTE_VerifyComputeName)> verifyComputeName{design_, "KVN_RTE_VerifyComputeName"};
  Entry<decltype(KVN_RTE_VerifyExpr)> verifyExpression{design_, "KVN_RTE_VerifyExpr"};
  Entry<decltype(KVN_RTE_ModifyExpr)> editExpression{design_, "KVN_RTE_ModifyExpr"};
  Entry<decltype(KVN_RTE_ValidationPropSheet)> validationPage{design_, "KVN_RTE_ValidationPropSheet"};
  Entry<decltype(KVN_RTE_FormatPropSheet)> formatPage{design_, "KVN_RTE_FormatPropSheet"};
};

// Returns null outside design mode, without the libraries, and once the window is gone. The object lives as long as the record.
const Designer* designerOf(Control& control);

void markDesignChanged(Control& control);
void redoDesignView(Control& control);

// These show in the design window's status line that all is selected, or whether anything is.
void reportAllSelected(Control& control);
void reportSelection(Control& control);

// Handles a notification that has a meaning of its own in design mode. Returns false if it is to go to the audience as usual.
bool handleInDesign(Control& control, Notification notification);

}  // namespace richtext::control
