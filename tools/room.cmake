# room(name... [TEST_PARTS number] [LIBRARIES library...]), the one line of a room's CMakeLists.txt: the rooms it uses,
# and the outside libraries that it wraps. A room is named by its folder below src, as in room(base lang/time); its
# targets have "_" for "/".
#
# A room is a library of its source files, one program with its tests (*_test.cpp) and one with its benchmarks
# (*_bench.cpp), built with all the rest so that they keep compiling; in the last room, main.cpp becomes the program
# itself. Tests and benchmarks run in the project's folder, where they find config and testdata. Tests that take long run
# in parts, side by side.

find_package(Threads REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(gmime REQUIRED IMPORTED_TARGET gmime-3.0)

function(room)
  cmake_parse_arguments(PARSE_ARGV 0 ROOM "" "TEST_PARTS" "LIBRARIES")
  file(RELATIVE_PATH name ${PROJECT_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
  string(REPLACE "/" "_" name ${name})
  string(REPLACE "/" "_" uses "${ROOM_UNPARSED_ARGUMENTS}")
  list(TRANSFORM uses PREPEND room_)

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  set(tests ${sources})
  set(benches ${sources})
  set(mains ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER benches INCLUDE REGEX "_bench\\.cpp$")
  list(FILTER mains INCLUDE REGEX "/main\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "_(test|bench)\\.cpp$|/main\\.cpp$")

  add_library(room_${name} STATIC ${sources})
  use_popular(room_${name} popular)
  target_include_directories(room_${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(room_${name} PUBLIC ${uses} ${ROOM_LIBRARIES} Threads::Threads)

  if(mains)
    add_executable(kesp ${mains})
    use_popular(kesp popular)
    # Whole, as nothing names the source files of plugins (capability/plugins.h).
    target_link_libraries(kesp "$<LINK_LIBRARY:WHOLE_ARCHIVE,room_${name}>")
    set_target_properties(kesp PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR})
    add_dependencies(bench kesp)
  endif()
  if(tests)
    add_executable(${name}_test ${tests})
    use_popular(${name}_test popular_for_tests)
    target_link_libraries(${name}_test room_${name} GTest::gmock GTest::gtest_main)
    if(mains)
      add_dependencies(${name}_test kesp)  # which the tests start
    endif()
    set(parts 1)
    if(ROOM_TEST_PARTS)
      set(parts ${ROOM_TEST_PARTS})
    endif()
    foreach(part RANGE 1 ${parts})
      set(test ${name})
      if(parts GREATER 1)
        set(test ${name}_${part})
      endif()
      math(EXPR index "${part} - 1")
      add_test(NAME ${test} COMMAND ${name}_test WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
      set_tests_properties(${test} PROPERTIES TIMEOUT 600
        ENVIRONMENT "GTEST_TOTAL_SHARDS=${parts};GTEST_SHARD_INDEX=${index}")
    endforeach()
  endif()
  if(benches)
    add_executable(${name}_bench ${benches})
    use_popular(${name}_bench popular)
    target_link_libraries(${name}_bench room_${name} benchmark::benchmark_main)
    add_dependencies(bench ${name}_bench)
  endif()
endfunction()

add_custom_target(bench)
