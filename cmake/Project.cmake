# What every folder of the project uses: packages, compiler settings, and short ways to make
# a library, a program and a set of tests.

find_package(Qt6 6.4 REQUIRED COMPONENTS Core Concurrent DBus Gui Widgets PrintSupport Network Svg Test)
find_package(glm REQUIRED)
find_package(nlohmann_json REQUIRED)
find_package(embree REQUIRED)
find_package(TBB REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
find_package(ZLIB REQUIRED)
find_package(PNG REQUIRED)
find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(zstd REQUIRED IMPORTED_TARGET libzstd)
pkg_check_modules(clipper REQUIRED IMPORTED_TARGET polyclipping)
pkg_check_modules(gsf REQUIRED IMPORTED_TARGET libgsf-1)
pkg_check_modules(archive REQUIRED IMPORTED_TARGET libarchive)
pkg_check_modules(glu REQUIRED IMPORTED_TARGET glu)

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_SOURCE_DIR}/scripts/compile)
  set_property(TARGET Qt6::Test PROPERTY INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB) # without those of paths
endif()

option(WARNINGS_ARE_ERRORS "Stop the build at a warning" OFF)
add_library(project_settings INTERFACE)
target_compile_options(project_settings INTERFACE
  -fPIC -pthread -fno-semantic-interposition -fvisibility-inlines-hidden
  -Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual $<$<BOOL:${WARNINGS_ARE_ERRORS}>:-Werror>
  $<$<AND:$<BOOL:${CCACHE}>,$<CXX_COMPILER_ID:GNU>>:-fpch-preprocess>
  "$<$<CXX_COMPILER_ID:Clang>:SHELL:-Xclang -fno-pch-timestamp>")
find_program(MOLD mold)
if(MOLD)
  target_link_options(project_settings INTERFACE -fuse-ld=mold)
endif()
target_compile_definitions(project_settings INTERFACE QT_NO_CAST_FROM_ASCII QT_NO_FOREACH GLM_FORCE_CTOR_INIT)
target_include_directories(project_settings INTERFACE ${CMAKE_SOURCE_DIR})

# CMake's AUTOMOC doesn't notice new files by itself; without its time stamp it looks again.
function(_look_for_new_headers name)
  get_target_property(sources ${name} SOURCES)
  set(list ${CMAKE_CURRENT_BINARY_DIR}/${name}.sources)
  set(old "")
  if(EXISTS ${list})
    file(READ ${list} old)
  endif()
  if(NOT "${sources}" STREQUAL "${old}")
    file(WRITE ${list} "${sources}")
    file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
  endif()
endfunction()

# Headers are precompiled three times in all: for code without windows, for code with them, and for tests.
function(_precompiled name)
  cmake_parse_arguments(A "" "" "HEADERS;LIBS" ${ARGN})
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
  set_target_properties(${name} PROPERTIES AUTOMOC OFF)
  target_link_libraries(${name} PRIVATE project_settings ${A_LIBS})
  target_precompile_headers(${name} PRIVATE ${A_HEADERS} <memory> <optional> <span> <vector> <glm/glm.hpp>)
endfunction()
_precompiled(core-headers HEADERS <QtCore> LIBS Qt6::Core)
_precompiled(window-headers HEADERS <QtWidgets> LIBS Qt6::Widgets)
_precompiled(test-headers HEADERS <QtWidgets> <gmock/gmock.h> LIBS Qt6::Widgets GTest::gtest GTest::gmock)
# What tests run is in the libraries; optimising the tests themselves would only double the time of the build.
target_compile_options(test-headers PRIVATE -O0)

function(_project_target name headers)
  _look_for_new_headers(${name})
  target_link_libraries(${name} PRIVATE project_settings)
  target_precompile_headers(${name} REUSE_FROM ${headers})
endfunction()

# Whoever names Qt6::Widgets among its libraries gets their headers precompiled.
macro(_project_code name)
  if("Qt6::Widgets" IN_LIST A_LIBS)
    _project_target(${name} window-headers)
  else()
    _project_target(${name} core-headers)
  endif()
endmacro()

# project_library(NAME [NOT_INSTALLED] [SOURCES file…] [LIBS library…]): a shared library of the folder's .cpp files.
# Includes are written from the top of the project: #include "platform/settings.h".
function(project_library name)
  cmake_parse_arguments(A NOT_INSTALLED "" "SOURCES;LIBS" ${ARGN})
  if(NOT A_SOURCES)
    file(GLOB A_SOURCES CONFIGURE_DEPENDS *.cpp *.h)
  endif()
  add_library(${name} SHARED ${A_SOURCES})
  target_link_libraries(${name} PUBLIC ${A_LIBS})
  _project_code(${name})
  if(NOT A_NOT_INSTALLED)
    install(TARGETS ${name} LIBRARY DESTINATION lib/domiva)
  endif()
endfunction()

# project_program(NAME [SOURCES file…] [LIBS library…]): a program of the folder's .cpp files.
function(project_program name)
  cmake_parse_arguments(A "" "" "SOURCES;LIBS" ${ARGN})
  if(NOT A_SOURCES)
    file(GLOB A_SOURCES CONFIGURE_DEPENDS *.cpp *.h)
  endif()
  add_executable(${name} ${A_SOURCES})
  target_link_libraries(${name} PRIVATE ${A_LIBS})
  _project_code(${name})
endfunction()

# project_tests(NAME [SHARDS n] [SOURCES file…] [LIBS library…]): GoogleTest cases of the folder tests/ beside the
# library. They run in one process, or in several that share the cases; each has a settings folder and a temporary
# folder of its own.
function(project_tests name)
  cmake_parse_arguments(A "" "SHARDS" "SOURCES;LIBS" ${ARGN})
  if(NOT A_SOURCES)
    file(GLOB A_SOURCES CONFIGURE_DEPENDS tests/*.cpp tests/*.h)
  endif()
  add_executable(${name} ${A_SOURCES})
  target_link_libraries(${name} PRIVATE ${A_LIBS} testing)
  target_compile_options(${name} PRIVATE -O0)
  _project_target(${name} test-headers)
  if(A_SHARDS)
    # Each has a display of its own: only one window of a display has the keys.
    foreach(shard RANGE 1 ${A_SHARDS})
      math(EXPR index "${shard} - 1")
      add_test(NAME ${name}-${shard} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}
               COMMAND xvfb-run -a -n 40${shard} -s "-screen 0 1920x1200x24 -noreset" $<TARGET_FILE:${name}>)
      set_tests_properties(${name}-${shard} PROPERTIES TIMEOUT 600 COST 100
                           ENVIRONMENT "GTEST_TOTAL_SHARDS=${A_SHARDS};GTEST_SHARD_INDEX=${index}")
    endforeach()
  else()
    add_test(NAME ${name} COMMAND ${name} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(${name} PROPERTIES TIMEOUT 600)
  endif()
endfunction()

# ./run builds the target "program": the design program, and what it starts or reads while it runs.
# The programs among these are installed.
add_custom_target(program)
function(project_needed_to_run)
  add_dependencies(program ${ARGN})
  foreach(name IN LISTS ARGN)
    get_target_property(type ${name} TYPE)
    if(type STREQUAL EXECUTABLE)
      install(TARGETS ${name} RUNTIME DESTINATION bin)
    elseif(type STREQUAL MODULE_LIBRARY)
      install(TARGETS ${name} LIBRARY DESTINATION lib/domiva)
    endif()
  endforeach()
endfunction()
