# Every target takes the sources that lie in its folder, so a new file needs no line anywhere.

# The static library of the layer in the current folder. What follows the name is what it may use:
#
#     add_layer(storage model SQLite::SQLite3)
function(add_layer name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
    add_library(${name} STATIC ${sources})
    set_target_properties(${name} PROPERTIES AUTOMOC ON)
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
    target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()

# A library of test helpers, from the current folder without its subfolders. Tests include them as
# "support/LogCapture.h".
function(add_test_support name)
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    add_library(${name} STATIC ${sources})
    set_target_properties(${name} PROPERTIES AUTOMOC ON)
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/tests)
    target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()

# The program <layer>_tests, from the current folder. Programs that tests start lie in programs/ and are
# not part of it. What follows the layer is linked as well.
function(add_layer_tests layer)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    list(FILTER sources EXCLUDE REGEX "^${CMAKE_CURRENT_SOURCE_DIR}/programs/")
    add_executable(${layer}_tests ${sources})
    target_link_libraries(${layer}_tests PRIVATE ${layer} test_main ${ARGN})
    gtest_discover_tests(${layer}_tests TEST_PREFIX "${layer}." DISCOVERY_MODE PRE_TEST
                         DISCOVERY_TIMEOUT 60 NO_PRETTY_VALUES PROPERTIES TIMEOUT 300)
endfunction()
