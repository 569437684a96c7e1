# CTest includes this file for a test program, with its path in `program`. Each suite becomes one test, which saves many starts of the
# program, and of the browser. Only the tests of suites that take long run one by one, in parallel. They start first.
#
# `only` and `exceptions` are filters of GoogleTest for the tests that run and for those among them that do not; either can be empty. `prefix`
# stands before the names, and `properties` are further properties of the tests.
set(root ${CMAKE_CURRENT_LIST_DIR}/..)
set(longTest 100)
execute_process(COMMAND ${program} --gtest_list_tests --gtest_filter=${only}-${exceptions} WORKING_DIRECTORY ${root} OUTPUT_VARIABLE list
  COMMAND_ERROR_IS_FATAL ANY)
string(REGEX REPLACE "  #[^\n]*" "" list "${list}")  # These are the values of parameters.
string(REGEX MATCHALL "[^ \n]+\\.\n(  [^\n]+\n)+" suites "${list}")
foreach(suite ${suites})
  string(REGEX MATCHALL "[^ \n]+" tests "${suite}")
  list(POP_FRONT tests name)
  list(LENGTH tests cost)
  if(name MATCHES "Random|GraphPlot|ManualExamples|WebServer")
    set(cost ${longTest})
  else()
    set(tests *)
    if(name MATCHES "ClientRuntime|WebPage")  # One browser serves the whole suite.
      set(cost ${longTest})
    endif()
  endif()

  foreach(test ${tests})
    add_test(${prefix}${name}${test} ${program} --gtest_filter=${name}${test}-${exceptions})
    set_tests_properties(${prefix}${name}${test} PROPERTIES WORKING_DIRECTORY ${root} TIMEOUT 600 COST ${cost} ${properties})
  endforeach()
endforeach()
