# How a room becomes a target. Files are found by their place, so adding one needs no line here:
#   <room>/**/*.cpp          the library or program
#   <room>/tests/*.cpp       its tests (GoogleTest, one CTest entry a case)
#   <room>/<folder>/tests/   the tests of one folder, as <target>_<folder>_tests, with the room's tests/Main.cpp if it has one
#   <room>/tests/programs/   small programs that its tests start, one a file
#   <room>/bench/*.cpp       its benchmarks, built but not run by ./check

set(SUITE_FOLDER ${CMAKE_BINARY_DIR}/suite) # programs and libraries lie together, as they find each other there
set(TESTS_FOLDER ${CMAKE_BINARY_DIR}/tests)
set(TEST_PATIENCE 120) # seconds

add_library(suite_options INTERFACE)
target_include_directories(suite_options INTERFACE ${CMAKE_SOURCE_DIR})
target_compile_options(suite_options INTERFACE -Wall -Wextra -Wno-missing-field-initializers -fsigned-char
  -Wno-restrict) # gcc 12 sees overlaps in std::string that are none
target_compile_definitions(suite_options INTERFACE QT_NO_KEYWORDS QT_NO_CAST_FROM_ASCII QT_NO_CAST_TO_ASCII)
target_link_libraries(suite_options INTERFACE Threads::Threads)
if(WARNINGS_AS_ERRORS)
  target_compile_options(suite_options INTERFACE -Werror)
endif()
if(SANITIZE)
  target_compile_options(suite_options INTERFACE -fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  target_compile_definitions(suite_options INTERFACE _GLIBCXX_ASSERTIONS)
  target_link_options(suite_options INTERFACE -fsanitize=address,undefined)
  set(TEST_PATIENCE 360) # beside other work the longest ones took over 120
endif()

# The standard library is half of what a file takes to compile, and GoogleTest most of the rest of a test: both are compiled once.
function(precompiled target)
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/empty.cpp CONTENT "")
  add_library(${target} OBJECT ${CMAKE_BINARY_DIR}/empty.cpp)
  target_link_libraries(${target} PRIVATE suite_options)
  target_precompile_headers(${target} PRIVATE <algorithm> <array> <atomic> <charconv> <chrono> <cmath> <cstdint> <cstring> <deque>
    <functional> <map> <memory> <mutex> <optional> <set> <span> <string> <string_view> <unordered_map> <utility> <vector> ${ARGN})
endfunction()
precompiled(standard_headers)
if(BUILD_TESTING)
  precompiled(test_headers <gmock/gmock.h> <gtest/gtest.h>)
  target_compile_options(test_headers PRIVATE -O0)
  target_link_libraries(test_headers PRIVATE GTest::gtest)
endif()

# Tests spend their time in what they test; optimising them only makes the build longer.
function(compile_as_tests target)
  target_compile_options(${target} PRIVATE -O0)
  target_precompile_headers(${target} REUSE_FROM test_headers)
endfunction()

# What VersionInfo reads of a program or library.
function(write_version target version product)
  file(GENERATE OUTPUT ${SUITE_FOLDER}/$<TARGET_FILE_NAME:${target}>.ver
       CONTENT "FileVersion=${version}\nProductVersion=${version}\nProductName=${product}\n" TARGET ${target})
endfunction()

# One program of tests. Called by room(), whose target and arguments it reads.
function(test_program name)
  add_executable(${name} ${ARGN})
  target_link_libraries(${name} PRIVATE ${under_test} ${R_LINKS} ${R_TEST_LINKS} test_support)
  compile_as_tests(${name})
  add_dependencies(${name} test_support ${R_TEST_RUNS})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${SUITE_FOLDER} BUILD_RPATH "$ORIGIN")
  set(label "")
  if(platformui IN_LIST R_LINKS)
    set(label LABELS windows) # scripts/pictures runs these
  endif()
  include(GoogleTest)
  gtest_discover_tests(${name} TEST_PREFIX "${target}." DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT ${TEST_PATIENCE} ${label})
endfunction()

# room(<target> SHARED|STATIC|MODULE|PROGRAM [NAME <file name>] [VERSION a.b.c.d] [LINKS <libraries>...]
#      [TEST_LINKS <libraries>...] [TEST_RUNS <programs and modules that its tests and benchmarks start or load>...]
#      [EXCLUDE <sub-folders that are rooms of their own>...] [OPTIMISED: also in a debug build])
function(room target kind)
  cmake_parse_arguments(R "OPTIMISED" "NAME;VERSION;PRODUCT" "LINKS;TEST_LINKS;TEST_RUNS;EXCLUDE" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp)
  list(FILTER sources EXCLUDE REGEX "(^|/)(tests|bench)/")
  foreach(folder IN LISTS R_EXCLUDE)
    list(FILTER sources EXCLUDE REGEX "^${folder}/")
  endforeach()

  if(kind STREQUAL PROGRAM)
    add_executable(${target} ${sources})
  elseif(sources)
    add_library(${target} ${kind} ${sources})
  else()
    add_library(${target} INTERFACE)
    target_link_libraries(${target} INTERFACE suite_options ${R_LINKS})
    return()
  endif()
  target_link_libraries(${target} PUBLIC suite_options ${R_LINKS})
  if(R_OPTIMISED)
    target_compile_options(${target} PRIVATE -O2)
  else()
    target_precompile_headers(${target} REUSE_FROM standard_headers)
  endif()
  if(kind STREQUAL SHARED OR kind STREQUAL MODULE)
    # Two libraries may each have a class of the same name; without this the loader would mix their functions.
    target_link_options(${target} PRIVATE -Wl,-Bsymbolic-functions -Wl,--no-undefined)
  endif()
  if(R_NAME)
    set_target_properties(${target} PROPERTIES OUTPUT_NAME ${R_NAME})
  endif()
  if(NOT kind STREQUAL STATIC)
    set_target_properties(${target} PROPERTIES
      RUNTIME_OUTPUT_DIRECTORY ${SUITE_FOLDER} LIBRARY_OUTPUT_DIRECTORY ${SUITE_FOLDER}
      BUILD_RPATH_USE_ORIGIN ON INSTALL_RPATH "$ORIGIN" BUILD_WITH_INSTALL_RPATH ON)
    if(NOT R_VERSION)
      set(R_VERSION ${PROJECT_VERSION}.0)
    endif()
    if(NOT R_PRODUCT)
      set(R_PRODUCT ${target})
    endif()
    write_version(${target} ${R_VERSION} ${R_PRODUCT})
    install(TARGETS ${target} RUNTIME DESTINATION ${INSTALL_PROGRAMS} LIBRARY DESTINATION ${INSTALL_PROGRAMS})
    install(FILES ${SUITE_FOLDER}/$<TARGET_FILE_NAME:${target}>.ver DESTINATION ${INSTALL_PROGRAMS})
    set_property(GLOBAL APPEND PROPERTY INSTALLED_ROOMS ${target})
  endif()

  if(NOT BUILD_TESTING)
    return()
  endif()
  set(under_test ${target})
  if(kind STREQUAL PROGRAM OR kind STREQUAL MODULE)
    set(under_test "")
    list(APPEND R_TEST_RUNS ${target})
  endif()
  file(GLOB programs CONFIGURE_DEPENDS tests/programs/*.cpp)
  foreach(source IN LISTS programs)
    get_filename_component(name ${source} NAME_WE)
    add_executable(${name} ${source})
    list(APPEND R_TEST_RUNS ${name})
    target_link_libraries(${name} PRIVATE suite_options ${under_test} ${R_LINKS} ${R_TEST_LINKS})
    target_precompile_headers(${name} REUSE_FROM standard_headers)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${SUITE_FOLDER} BUILD_RPATH "$ORIGIN")
  endforeach()

  file(GLOB own_main CONFIGURE_DEPENDS tests/Main.cpp)
  file(GLOB tests CONFIGURE_DEPENDS tests/*.cpp)
  if(NOT tests STREQUAL own_main)
    test_program(${target}_tests ${tests})
  endif()
  file(GLOB folders CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} */tests)
  list(TRANSFORM folders REPLACE "/tests$" "")
  foreach(folder IN LISTS folders)
    file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${folder}/tests/*.cpp)
    if(tests AND NOT folder IN_LIST R_EXCLUDE)
      test_program(${target}_${folder}_tests ${tests} ${own_main})
    endif()
  endforeach()

  file(GLOB benches CONFIGURE_DEPENDS bench/*.cpp)
  if(benches)
    add_executable(${target}_bench ${benches})
    target_link_libraries(${target}_bench PRIVATE ${under_test} ${R_LINKS} ${R_TEST_LINKS} bench_support)
    target_precompile_headers(${target}_bench REUSE_FROM standard_headers)
    add_dependencies(${target}_bench bench_support ${R_TEST_RUNS})
    set_target_properties(${target}_bench PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${SUITE_FOLDER} BUILD_RPATH "$ORIGIN")
  endif()
endfunction()
