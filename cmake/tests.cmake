# The tests that are not part of a library, and the benchmark.

# Only tests talk to the X server directly, and only they drive a browser.
target_link_libraries(kqvm80_testing PUBLIC PkgConfig::X11 PRIVATE PkgConfig::HTTPLIB)
target_link_libraries(kqvne80_testing PRIVATE PkgConfig::POPPLER)

add_library(methodcases OBJECT vantile/host/testing/methodcases.c vantile/host/graph/testing/graphcases.c vantile/host/testing/readitems.c)  # These parts of tests must compile as strict C99.
target_compile_options(methodcases PRIVATE -std=c99 -pedantic)
target_link_libraries(kqvne80_tests PRIVATE methodcases)
add_dependencies(kqvne80_tests kqrtc80)  # Some tests open or generate letters.

# The tests of design mode load these stand-ins by their path. They have a folder of their own, so that no other test finds them.
foreach(library kqvnp80 kqsys80)
  add_library(${library} SHARED EXCLUDE_FROM_ALL richtext/control/commands/sheets/testing/${library}.c)
  set_target_properties(${library} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/standins)
  add_dependencies(kqrtc80_tests ${library})
endforeach()

vantile_tests(project tests LINK kqvne80_testing kqvm80_testing kqvne80 kqvm80)
add_dependencies(project_tests kqrun kqdb)  # The examples in the manual start these programs.
vantile_program(kqpage tests/testpage kqvm80)
vantile_tests(kqrun app LINK kqmss80_testing kqvm80_testing kqvne80 kqmss80 kqvm80)
target_link_libraries(kqrun_tests PRIVATE kqrun_objects)
add_dependencies(kqrun_tests kqrun)  # One test starts the program.
vantile_tests(kqweb samples/web LINK kqvm80_testing kqvm80)
add_dependencies(kqweb_tests kqweb kqlistener)
vantile_tests(kqdb samples/database LINK kqvm80_testing kqmss80 kqvm80)
target_link_libraries(kqdb_tests PRIVATE kqdb_objects)
vantile_tests(jobs samples/jobs LINK kqvm80_testing kqvne80 kqvm80)
target_include_directories(jobs_test_objects PRIVATE include)  # The sample includes the headers as an application does.

# End-to-end tests: each text file holds kqrun commands and the output that they must give.
file(GLOB scripts CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR} app/tests/*.txt)
foreach(script ${scripts})
  add_test(NAME ${script} COMMAND ${CMAKE_SOURCE_DIR}/app/tests/run ${CMAKE_BINARY_DIR} ${script} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
endforeach()
set_tests_properties(${scripts} PROPERTIES COST 100)

add_test(NAME headers COMMAND tests/headers WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
add_test(NAME setup COMMAND tests/setup WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
add_test(NAME samples/text COMMAND samples/text/test ${CMAKE_BINARY_DIR} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})

if(NOT VANTILE_SANITIZE)  # Timings under the sanitizers mean nothing, and the samples are compiled without them and could not load the libraries.
  vantile_program(kqbench bench kqvne80_testing kqvne80 kqrtc80 kqmss80 kqvm80 benchmark::benchmark sybdb PkgConfig::PLATFORM)
  add_dependencies(kqbench kqlistener)
  foreach(sample embed gallery script editor jobs)
    add_test(NAME samples/${sample} COMMAND samples/${sample}/test ${CMAKE_BINARY_DIR} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
  endforeach()
endif()

# ---- The network ----

# This program puts the embedded server on the network, so that tests reach it through libsybdb.
vantile_program(kqlistener tests/tdslistener kqvm80)
add_dependencies(kqvm80_tests kqlistener)
add_dependencies(kqmss80_tests kqlistener)
add_dependencies(kqvne80_tests kqlistener)
add_test(NAME tests/tdslistener COMMAND tests/tdslistener/test ${CMAKE_BINARY_DIR} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
add_test(NAME tests/programs COMMAND tests/tdslistener/programs ${CMAKE_BINARY_DIR} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})

if(NOT VANTILE_SANITIZE)
  # Tests that know nothing of the network run once more through it. This library is loaded into their processes, where it sends every
  # connection through a listener.
  add_library(kqredirect MODULE tests/tdslistener/redirect/redirect.cpp platform/sqlserver/testing/testlistener.cpp)
  set(redirected LD_PRELOAD=libkqredirect.so)  # A path would end at a blank. The programs find the library beside them.

  set(exceptionList tests/tdslistener/exceptions.txt)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${exceptionList})
  file(STRINGS ${exceptionList} exceptions REGEX "^[^#]")
  list(JOIN exceptions ":" exceptionFilter)

  # vantile_redirected_tests(prefix name suites [properties]) runs the test suites of <name>_tests, which are separated by colons, through the
  # network. The names of these tests begin with the prefix.
  function(vantile_redirected_tests prefix name suites)
    add_dependencies(${name}_tests kqredirect kqlistener)
    vantile_test_suites(${name} PREFIX ${prefix}/ ONLY "${suites}" EXCEPT "${exceptionFilter}" PROPERTIES ENVIRONMENT "${redirected}" ${ARGN})
  endfunction()
  vantile_redirected_tests(network kqmss80 "*")

  # The driver and its client library send other statements to a newer server.
  vantile_redirected_tests(newer kqmss80 "Blobs.*:Cursors.*:ExtendedAttributes.*:Procedures.*:ShopDatabase.*:TableDesign.*"
    ENVIRONMENT_MODIFICATION KQLISTENER_VERSION=set:16.0.1000.6)

  # These suites are about the engine's access to databases.
  set(databaseSuites Retrieve Update ProcedureUpdates HostDatabase QuerySql QueryMode Crosstabs NestedReports DropDownVantile Generator
    SavedEmployees ChangeBlobs Documents DocumentCells MovingDocuments WebActions CodePages/DoubleByteSql)
  list(JOIN databaseSuites ".*:" databaseFilter)
  vantile_redirected_tests(network kqvne80 "${databaseFilter}.*")

  foreach(script ${scripts})
    if(NOT script IN_LIST exceptions)
      add_test(NAME network/${script} COMMAND ${CMAKE_SOURCE_DIR}/app/tests/run ${CMAKE_BINARY_DIR} ${script} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
      set_tests_properties(network/${script} PROPERTIES ENVIRONMENT "${redirected};LD_LIBRARY_PATH=${CMAKE_BINARY_DIR}" COST 100)
    endif()
  endforeach()
endif()
