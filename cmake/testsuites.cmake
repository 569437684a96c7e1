# CTest includes this file for a test program, with its path in `program`. Each suite becomes one test, which saves many starts of the
# program. Only the tests that take long run one by one, in parallel. They start first, and then the suites with the most tests.
set(root ${CMAKE_CURRENT_LIST_DIR}/..)
execute_process(COMMAND ${program} --gtest_list_tests WORKING_DIRECTORY ${root} OUTPUT_VARIABLE list COMMAND_ERROR_IS_FATAL ANY)
string(REGEX REPLACE "  #[^\n]*" "" list "${list}")  # These are the values of parameters.
string(REGEX MATCHALL "[^ \n]+\\.\n(  [^\n]+\n)+" suites "${list}")
foreach(suite ${suites})
  string(REGEX MATCHALL "[^ \n]+" tests "${suite}")
  list(POP_FRONT tests name)
  list(LENGTH tests cost)
  if(name MATCHES "Random|ClientRuntime|TypedKeys|GraphPlot")
    set(cost 100)
  else()
    set(tests *)
  endif()

  foreach(test ${tests})
    add_test(${name}${test} ${program} --gtest_filter=${name}${test})
    set_tests_properties(${name}${test} PROPERTIES WORKING_DIRECTORY ${root} TIMEOUT 600 COST ${cost})
  endforeach()
endforeach()
