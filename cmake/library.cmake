# The functions that turn folders of sources into libraries, tests and programs.

# The standard headers that nearly every source needs, compiled once for all of them.
file(WRITE ${CMAKE_BINARY_DIR}/standard.cpp "")
add_library(standard OBJECT ${CMAKE_BINARY_DIR}/standard.cpp)
set(standardHeaders <algorithm> <array> <cmath> <cstdint> <cstring> <filesystem> <functional> <map> <memory> <optional> <set> <span> <string>
  <string_view> <unordered_map> <utility> <variant> <vector>)
target_precompile_headers(standard PRIVATE ${standardHeaders})
if(VANTILE_TESTS)
  enable_testing()
  find_package(Threads REQUIRED)
  file(WRITE ${CMAKE_BINARY_DIR}/standard_test.cpp "")
  add_library(standard_test OBJECT ${CMAKE_BINARY_DIR}/standard_test.cpp)
  target_link_libraries(standard_test PRIVATE GTest::gtest)
  target_compile_options(standard_test PRIVATE ${testOptions})
  target_precompile_headers(standard_test PRIVATE <gtest/gtest.h> ${standardHeaders})
endif()

# vantile_sources(target sources...) adds sources to a target. With CMAKE_UNITY_BUILD the sources of a folder are compiled as one translation
# unit, which takes a third of the time. Names in anonymous namespaces must therefore be unique within a folder.
function(vantile_sources target)
  set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP)
  if(VANTILE_SANITIZE)
    list(REVERSE ARGN)  # A source that lacks an include that the one before it has does not compile in this order.
  endif()
  foreach(source ${ARGN})
    cmake_path(GET source PARENT_PATH folder)
    string(REPLACE "/" "_" folder "${folder}")
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP "${folder}")
  endforeach()
  target_sources(${target} PRIVATE ${ARGN})
  if(CMAKE_UNITY_BUILD)
    # GCC takes an included source for a header, and warns about members whose types are in an anonymous namespace.
    target_compile_options(${target} PRIVATE $<$<CXX_COMPILER_ID:GNU>:-Wno-subobject-linkage>)
  endif()
endfunction()

# vantile_resources(library out) generates sources that embed the files of resources/<library> and register them when the library is loaded.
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

# vantile_glob(out pattern directories...) finds the files below the directories that match the pattern. The paths are relative to the
# root of the source tree.
function(vantile_glob out pattern)
  list(TRANSFORM ARGN REPLACE "(.+)" "${CMAKE_SOURCE_DIR}/\\1/${pattern}" OUTPUT_VARIABLE patterns)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${patterns})
  set(${out} ${files} PARENT_SCOPE)
endfunction()

# vantile_test_suites(name [PREFIX text] [ONLY suites] [EXCEPT tests] [PROPERTIES ...]) lets CTest run the suites of <name>_tests in the root of
# the source tree, each in a process of its own. What is left out, and what stands before the names, is explained in testsuites.cmake.
function(vantile_test_suites name)
  cmake_parse_arguments(ARG "" "PREFIX;ONLY;EXCEPT" "PROPERTIES" ${ARGN})
  string(MAKE_C_IDENTIFIER "${ARG_PREFIX}${name}" stem)
  file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/${stem}_suites.cmake CONTENT "set(program \"$<TARGET_FILE:${name}_tests>\")
set(prefix \"${ARG_PREFIX}\")
set(only \"${ARG_ONLY}\")
set(exceptions \"${ARG_EXCEPT}\")
set(properties \"${ARG_PROPERTIES}\")
include(\"${CMAKE_SOURCE_DIR}/cmake/testsuites.cmake\")
")
  set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${CMAKE_BINARY_DIR}/${stem}_suites.cmake)
endfunction()

# vantile_tests(name directories... [LINK libraries...]) builds the program <name>_tests from every *_test.cpp below the directories.
function(vantile_tests name)
  cmake_parse_arguments(ARG "" "" "LINK" ${ARGN})
  vantile_glob(sources *_test.cpp ${ARG_UNPARSED_ARGUMENTS})
  add_library(${name}_test_objects OBJECT ${CMAKE_SOURCE_DIR}/tests/main.cpp)
  vantile_sources(${name}_test_objects ${sources})
  target_compile_options(${name}_test_objects PRIVATE ${testOptions})
  target_precompile_headers(${name}_test_objects REUSE_FROM standard_test)
  target_link_libraries(${name}_test_objects PUBLIC GTest::gtest Threads::Threads ${ARG_LINK})
  add_executable(${name}_tests)
  target_link_libraries(${name}_tests PRIVATE ${name}_test_objects)
  if(VANTILE_SANITIZE)
    set(scriptSuites EXCEPT "ClientRuntime.*:ClientScript.*")  # The sanitizers do not see the script of a page, which these suites judge.
  endif()
  vantile_test_suites(${name} ${scriptSuites})
endfunction()

# vantile_test_support(name SOURCES sources... LINK libraries...) defines <name>_testing: the sources of a library's testing/ folders,
# together with the test support of the libraries that it depends on.
function(vantile_test_support name)
  cmake_parse_arguments(ARG "" "" "SOURCES;LINK" ${ARGN})
  if(ARG_SOURCES)
    add_library(${name}_testing STATIC)
    vantile_sources(${name}_testing ${ARG_SOURCES})
    target_compile_options(${name}_testing PRIVATE ${testOptions})
    target_precompile_headers(${name}_testing REUSE_FROM standard_test)
    target_link_libraries(${name}_testing PRIVATE GTest::gtest ${name} ${ARG_LINK})
  else()
    add_library(${name}_testing INTERFACE)
  endif()
  foreach(library ${ARG_LINK})
    if(TARGET ${library}_testing)
      target_link_libraries(${name}_testing INTERFACE ${library}_testing)
    endif()
  endforeach()
endfunction()

# vantile_library(name description MODULES directories... [USES libraries...] [LINK libraries...]) builds and installs a shared library with
# its resources, and builds its test support and its tests. USES names the libraries of this project that it and its callers link.
function(vantile_library name description)
  cmake_parse_arguments(ARG "" "" "MODULES;USES;LINK" ${ARGN})
  vantile_glob(sources *.cpp ${ARG_MODULES})
  list(FILTER sources EXCLUDE REGEX "_test\\.cpp$")
  set(support ${sources})
  list(FILTER support INCLUDE REGEX "/testing/")
  list(FILTER sources EXCLUDE REGEX "/testing/")

  set(resources "")
  vantile_resources(${name} resources)
  add_library(${name} SHARED ${resources})
  vantile_sources(${name} ${sources})
  target_precompile_headers(${name} REUSE_FROM standard)
  target_link_libraries(${name} PUBLIC ${ARG_USES} PRIVATE ${ARG_LINK})

  # Makes the library call its own copies of inline functions and templates. Those of the program may not be optimized.
  target_link_options(${name} PRIVATE -Wl,-Bsymbolic-functions)
  vantile_install_library(${name} ${description} ${ARG_USES})

  if(VANTILE_TESTS)
    vantile_test_support(${name} SOURCES ${support} LINK ${ARG_USES} ${ARG_LINK})
    vantile_tests(${name} ${ARG_MODULES} LINK ${name}_testing ${name} ${ARG_USES} ${ARG_LINK})
  endif()
endfunction()

# vantile_program(name directory libraries...) builds a program from the sources of one directory. All of them but main.cpp form the
# object library <name>_objects, which tests can link.
function(vantile_program name directory)
  file(GLOB sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/${directory}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "(_test|/main)\\.cpp$")
  add_library(${name}_objects OBJECT)
  vantile_sources(${name}_objects ${sources})
  target_precompile_headers(${name}_objects REUSE_FROM standard)
  target_link_libraries(${name}_objects PUBLIC ${ARGN})
  add_executable(${name} ${directory}/main.cpp)
  set_target_properties(${name} PROPERTIES UNITY_BUILD OFF)
  target_link_libraries(${name} PRIVATE ${name}_objects)
endfunction()
