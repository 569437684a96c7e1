# How rooms become libraries, tests and programs. Everything is compiled once.

# The standard headers that nearly every source needs, compiled once for all of them.
file(WRITE ${CMAKE_BINARY_DIR}/standard.cpp "")
add_library(standard OBJECT ${CMAKE_BINARY_DIR}/standard.cpp)
target_precompile_headers(standard PRIVATE <algorithm> <array> <cmath> <cstdint> <cstring> <filesystem> <functional> <map> <memory> <optional> <set>
  <span> <string> <string_view> <unordered_map> <utility> <variant> <vector>)
file(WRITE ${CMAKE_BINARY_DIR}/standard_test.cpp "")
add_library(standard_test OBJECT ${CMAKE_BINARY_DIR}/standard_test.cpp)
target_link_libraries(standard_test PRIVATE GTest::gtest)
target_precompile_headers(standard_test PRIVATE <gtest/gtest.h> <algorithm> <array> <cmath> <cstdint> <cstring> <filesystem> <functional> <map> <memory>
  <optional> <set> <span> <string> <string_view> <unordered_map> <utility> <variant> <vector>)

# vantile_sources(target sources...): with CMAKE_UNITY_BUILD the sources of a folder are compiled as one, which takes a third of the time; names in
# anonymous namespaces therefore occur once in a folder. Sources of different folders never meet.
function(vantile_sources target)
  set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP)
  foreach(source ${ARGN})
    cmake_path(GET source PARENT_PATH folder)
    cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${CMAKE_SOURCE_DIR})
    string(REPLACE "/" "_" folder "${folder}")
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP "${folder}")
  endforeach()
  target_sources(${target} PRIVATE ${ARGN})
  if(CMAKE_UNITY_BUILD)
    target_compile_options(${target} PRIVATE -Wno-subobject-linkage)  # a class may hold what only its own source knows
  endif()
endfunction()

# vantile_resources(library out): the files of resources/<library> as object code that makes itself known when it is loaded.
function(vantile_resources library out)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}/resources/${library} ${CMAKE_SOURCE_DIR}/resources/${library}/*)
  if(NOT files)
    return()
  endif()
  set(bytes ".section .rodata\n")
  set(names "")
  set(table "")
  set(sources "")
  set(number 0)
  foreach(file ${files})
    set(source ${CMAKE_SOURCE_DIR}/resources/${library}/${file})
    list(APPEND sources ${source})
    string(APPEND bytes ".global ${library}_${number}, ${library}_${number}_end\n${library}_${number}:\n.incbin \"${source}\"\n${library}_${number}_end:\n.byte 0\n")
    string(APPEND names "extern const char ${library}_${number}[], ${library}_${number}_end[];\n")
    string(APPEND table "    {\"${file}\", ${library}_${number}, ${library}_${number}_end},\n")
    math(EXPR number "${number} + 1")
  endforeach()
  string(APPEND bytes ".section .note.GNU-stack,\"\",@progbits\n")
  set(stem ${CMAKE_BINARY_DIR}/resources_${library})
  file(CONFIGURE OUTPUT ${stem}.S CONTENT "${bytes}" @ONLY)
  file(CONFIGURE OUTPUT ${stem}.cpp CONTENT "#include \"platform/files/resources.h\"

extern \"C\" {
${names}}
static const platform::Resource files[] = {
${table}};
static const platform::ResourceTable registered(\"${library}\", files);
" @ONLY)
  set_source_files_properties(${stem}.S PROPERTIES OBJECT_DEPENDS "${sources}")
  set(${out} ${stem}.S ${stem}.cpp PARENT_SCOPE)
endfunction()

# vantile_tests(name directories... [LINK libraries...]): every *_test.cpp below the directories; each test runs in a process of its own, in the folder of the sources.
function(vantile_tests name)
  cmake_parse_arguments(ARG "" "" "LINK" ${ARGN})
  set(sources "")
  foreach(room ${ARG_UNPARSED_ARGUMENTS})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${room}/*_test.cpp)
    list(APPEND sources ${found})
  endforeach()
  if(NOT sources)
    return()
  endif()
  add_library(${name}_test_objects OBJECT ${CMAKE_SOURCE_DIR}/tests/main.cpp)
  vantile_sources(${name}_test_objects ${sources})
  target_precompile_headers(${name}_test_objects REUSE_FROM standard_test)
  target_link_libraries(${name}_test_objects PUBLIC GTest::gtest Threads::Threads ${ARG_LINK})
  add_executable(${name}_tests)
  target_link_libraries(${name}_tests PRIVATE ${name}_test_objects)
  gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} PROPERTIES TIMEOUT 120)
endfunction()

# vantile_library(name ROOMS directories... LINK libraries...): a shared library, its resources and its tests.
function(vantile_library name)
  cmake_parse_arguments(ARG "" "" "ROOMS;LINK" ${ARGN})
  set(sources "")
  foreach(room ${ARG_ROOMS})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${room}/*.cpp)
    list(APPEND sources ${found})
  endforeach()
  list(FILTER sources EXCLUDE REGEX "_test\\.cpp$")
  if(NOT sources)
    return()
  endif()
  set(resources "")
  vantile_resources(${name} resources)
  add_library(${name} SHARED ${resources})
  vantile_sources(${name} ${sources})
  target_precompile_headers(${name} REUSE_FROM standard)
  target_link_libraries(${name} PRIVATE ${ARG_LINK})
  install(TARGETS ${name} LIBRARY DESTINATION ${CMAKE_INSTALL_LIBDIR})
  vantile_tests(${name} ${ARG_ROOMS} LINK ${name} ${ARG_LINK})
endfunction()

# vantile_program(name directory libraries...): a program; libraries whose rooms are not built yet are left out.
function(vantile_program name directory)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${directory}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "_test\\.cpp$")
  if(NOT sources)
    return()
  endif()
  add_library(${name}_objects OBJECT ${sources})
  set_target_properties(${name}_objects PROPERTIES UNITY_BUILD OFF)
  target_precompile_headers(${name}_objects REUSE_FROM standard)
  foreach(library ${ARGN})
    if(TARGET ${library})
      target_link_libraries(${name}_objects PUBLIC ${library})
    endif()
  endforeach()
  add_executable(${name})
  target_link_libraries(${name} PRIVATE ${name}_objects)
endfunction()
