// The exported functions for the axes of a graph.
#include <cstddef>
#include <optional>
#include <string_view>

#include "include/kqvne80_graph.h"
#include "platform/support/cstring.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/labels.h"
#include "vantile/host/graph/access.h"
#include "vantile/host/graph/anchor.h"
#include "vantile/host/graph/records.h"

using namespace vn::graph;

namespace {

template <class T>
T getOfAxis(BgrGraph* handle, int axisCode, T Axis::*setting) {
  return readAxis(handle, axisCode, [&](const Axis& axis) { return axis.*setting; });
}

int getOfAxis(BgrGraph* handle, int axisCode, int Axis::*setting, int* result) {
  return readAxis(handle, axisCode, [&](const Axis& axis) { return deliver(result, axis.*setting); });
}

template <class T>
int setOfAxis(BgrGraph* handle, int axisCode, T Axis::*setting, T value) {
  return changeAxis(handle, axisCode, [&](Axis& axis) { return assign(axis.*setting, value); });
}

int getDateBound(BgrGraph* handle, int axisCode, std::optional<VnDateTime> Axis::*bound, VnDateTime* result) {
  return readAxis(handle, axisCode, [&](const Axis& axis) { return axis.*bound ? deliver(result, *(axis.*bound)) : int{BGR_FAILED}; });
}

char* writeBound(BgrGraph* handle, int axisCode, Value (*boundOf)(const Axis&), char* buffer, int size) {
  if (!buffer || size < 1) return nullptr;
  buffer[0] = '\0';

  return readGraph(handle, [&](const Graph& graph) -> char* {
    if (!isAxisCode(axisCode) || graph.axes[axisCode].dataType == BGR_DATA_TEXT) return nullptr;

    const Axis& axis = graph.axes[axisCode];
    const std::string_view format =
        axis.dataType == BGR_DATA_NUMBER ? generalFormat : std::string_view(graph.texts[labelsTextOf(axisCode)].displayFormat);
    copyToBuffer(formatValue(boundOf(axis), format), {buffer, std::size_t(size)});
    return buffer;
  });
}

// Each setter of bounds has its own codes for the same errors.
struct BoundsCodes {
  int invalidMinimum = -1;
  int invalidMaximum = -2;
  int wrongOrder = -3;

  int resultOf(std::optional<BoundsError> error) const {
    if (!error) return BGR_DONE;
    if (error == BoundsError::wrongOrder) return wrongOrder;
    return error == BoundsError::invalidMinimum ? invalidMinimum : invalidMaximum;
  }
};

constexpr BoundsCodes codesOfBothBounds;
constexpr BoundsCodes codesOfMinimum{.invalidMinimum = -2};
constexpr BoundsCodes codesOfMaximum{.invalidMaximum = -3, .wrongOrder = -4};

}  // namespace

int BGR_GetAxisAutoScale(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::autoScale); }
int BGR_SetAxisAutoScale(BgrGraph* handle, int axis, int flag) { return setOfAxis(handle, axis, &Axis::autoScale, flag); }
int BGR_GetAxisScaleType(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::scaleType); }
int BGR_SetAxisScaleType(BgrGraph* handle, int axis, int type) { return setOfAxis(handle, axis, &Axis::scaleType, type); }
int BGR_GetAxisValueType(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::valueType); }
int BGR_SetAxisValueType(BgrGraph* handle, int axis, int type) { return setOfAxis(handle, axis, &Axis::valueType, type); }
int BGR_GetAxisMajorDivs(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::majorDivisions); }
int BGR_SetAxisMajorDivs(BgrGraph* handle, int axis, int count) { return setOfAxis(handle, axis, &Axis::majorDivisions, count); }
int BGR_GetAxisMinorDivs(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::minorDivisions); }
int BGR_SetAxisMinorDivs(BgrGraph* handle, int axis, int count) { return setOfAxis(handle, axis, &Axis::minorDivisions, count); }
int BGR_GetAxisMajorTic(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::majorTick); }
int BGR_SetAxisMajorTic(BgrGraph* handle, int axis, int style) { return setOfAxis(handle, axis, &Axis::majorTick, style); }
int BGR_GetAxisMinorTic(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::minorTick); }
int BGR_SetAxisMinorTic(BgrGraph* handle, int axis, int style) { return setOfAxis(handle, axis, &Axis::minorTick, style); }
int BGR_GetAxisPrimaryLine(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::primaryLine); }
int BGR_SetAxisPrimaryLine(BgrGraph* handle, int axis, int line) { return setOfAxis(handle, axis, &Axis::primaryLine, line); }
int BGR_GetAxisSecondaryLine(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::secondaryLine); }
int BGR_SetAxisSecondaryLine(BgrGraph* handle, int axis, int line) { return setOfAxis(handle, axis, &Axis::secondaryLine, line); }
int BGR_GetAxisFrame(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::frame); }
int BGR_SetAxisFrame(BgrGraph* handle, int axis, int line) { return setOfAxis(handle, axis, &Axis::frame, line); }
int BGR_GetAxisMajorGridLine(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::majorGridLine); }
int BGR_SetAxisMajorGridLine(BgrGraph* handle, int axis, int line) { return setOfAxis(handle, axis, &Axis::majorGridLine, line); }
int BGR_GetAxisMinorGridLine(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::minorGridLine); }
int BGR_SetAxisMinorGridLine(BgrGraph* handle, int axis, int line) { return setOfAxis(handle, axis, &Axis::minorGridLine, line); }
int BGR_GetAxisDropLines(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::dropLines); }
int BGR_SetAxisDropLines(BgrGraph* handle, int axis, int line) { return setOfAxis(handle, axis, &Axis::dropLines, line); }
int BGR_GetAxisOriginLine(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::originLine); }
int BGR_SetAxisOriginLine(BgrGraph* handle, int axis, int line) { return setOfAxis(handle, axis, &Axis::originLine, line); }
int BGR_GetAxisShadeBackEdge(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::shadeBackEdge); }
int BGR_SetAxisShadeBackEdge(BgrGraph* handle, int axis, int flag) { return setOfAxis(handle, axis, &Axis::shadeBackEdge, flag); }
int BGR_GetAxisLabelEveryN(BgrGraph* handle, int axis, int* n) { return getOfAxis(handle, axis, &Axis::labelEveryN, n); }
int BGR_SetAxisLabelEveryN(BgrGraph* handle, int axis, int n) { return setOfAxis(handle, axis, &Axis::labelEveryN, n); }

double BGR_GetAxisRoundTo(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::roundTo); }
int BGR_SetAxisRoundTo(BgrGraph* handle, int axis, double count) { return setOfAxis(handle, axis, &Axis::roundTo, count); }
int BGR_GetAxisRoundToUnit(BgrGraph* handle, int axis, int* unit) { return getOfAxis(handle, axis, &Axis::roundToUnit, unit); }

int BGR_SetAxisRoundToUnit(BgrGraph* handle, int axisCode, int unit) {
  return changeAxis(handle, axisCode, [&](Axis& axis) { return setRoundToUnit(axis, unit); });
}

const char* BGR_GetAxisLabel(BgrGraph* handle, int axisCode) {
  return readAxis(handle, axisCode, [](const Axis& axis) { return axis.title.c_str(); });
}

int BGR_SetAxisLabel(BgrGraph* handle, int axis, const char* title) {
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    if (!isAxisCode(axis)) return BGR_FAILED;
    live.change().axes[axis].title = platform::textOrEmpty(title);
    updateAnchorTitles(live);
    return BGR_DONE;
  });
}

double BGR_GetAxisMinVal(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::minimum); }
double BGR_GetAxisMaxVal(BgrGraph* handle, int axis) { return getOfAxis(handle, axis, &Axis::maximum); }

int BGR_SetAxisMinVal(BgrGraph* handle, int axisCode, const double* minimum) {
  return minimum ? changeAxis(handle, axisCode, [&](Axis& axis) { return setMinimum(axis, *minimum); }) : BGR_FAILED;
}

int BGR_SetAxisMaxVal(BgrGraph* handle, int axisCode, const double* maximum) {
  return maximum ? changeAxis(handle, axisCode, [&](Axis& axis) { return setMaximum(axis, *maximum); }) : BGR_FAILED;
}

int BGR_SetAxisMinMaxVal(BgrGraph* handle, int axisCode, const double* minimum, const double* maximum) {
  if (!minimum || !maximum) return BGR_FAILED;
  return changeAxis(handle, axisCode, [&](Axis& axis) { return setBounds(axis, *minimum, *maximum); });
}

int BGR_GetAxisMinValDateTime(BgrGraph* handle, int axis, VnDateTime* minimum) {
  return getDateBound(handle, axis, &Axis::earliest, minimum);
}

int BGR_GetAxisMaxValDateTime(BgrGraph* handle, int axis, VnDateTime* maximum) {
  return getDateBound(handle, axis, &Axis::latest, maximum);
}

int BGR_SetAxisMinValDateTime(BgrGraph* handle, int axisCode, const VnDateTime* minimum) {
  if (!minimum) return BGR_FAILED;
  return changeAxis(handle, axisCode, [&](Axis& axis) { return codesOfMinimum.resultOf(setEarliest(axis, *minimum)); });
}

int BGR_SetAxisMaxValDateTime(BgrGraph* handle, int axisCode, const VnDateTime* maximum) {
  if (!maximum) return BGR_FAILED;
  return changeAxis(handle, axisCode, [&](Axis& axis) { return codesOfMaximum.resultOf(setLatest(axis, *maximum)); });
}

int BGR_SetAxisMinMaxValDateTime(BgrGraph* handle, int axisCode, const VnDateTime* minimum, const VnDateTime* maximum) {
  if (!minimum || !maximum) return BGR_FAILED;
  return changeAxis(handle, axisCode, [&](Axis& axis) { return codesOfBothBounds.resultOf(setBounds(axis, *minimum, *maximum)); });
}

int BGR_SetAxisMinMaxValString(BgrGraph* handle, int axisCode, const char* minimum, const char* maximum) {
  return changeAxis(handle, axisCode, [&](Axis& axis) {
    return codesOfBothBounds.resultOf(setBoundsFromText(axis, platform::textOrEmpty(minimum), platform::textOrEmpty(maximum)));
  });
}

char* BGR_GetAxisMinValString(BgrGraph* handle, int axis, char* buffer, int size) {
  return writeBound(handle, axis, minimumOf, buffer, size);
}

char* BGR_GetAxisMaxValString(BgrGraph* handle, int axis, char* buffer, int size) {
  return writeBound(handle, axis, maximumOf, buffer, size);
}

int BGR_GetAxisValues(BgrGraph* handle, int axis, BgrAxisValues* values) {
  return isAxisCode(axis) ? readGraph(handle, [&](const Graph& graph) { return deliver(values, axisValuesOf(graph, axis)); }) : BGR_FAILED;
}

int BGR_SetAxisValues(BgrGraph* handle, int axis, const BgrAxisValues* values) {
  return withLiveGraph(handle, [&](LiveGraph& live) -> int {
    if (!isAxisCode(axis) || !values) return BGR_FAILED;
    applyAxisValues(live.change(), axis, *values);
    updateAnchorTitles(live);
    return BGR_DONE;
  });
}
