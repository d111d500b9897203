# Every folder with code is one module; its CMakeLists.txt is a single call:
#
#   bl_module(sharpen                     # the folder, below plugin/ or the root
#     USES platform imaging settings      # the only modules whose headers it may include
#     LINKS PkgConfig::lcms2              # libraries that its own code calls
#     PUBLIC_LINKS Qt6::Widgets           # libraries that its headers include
#     SOURCES unsharp_mask.cpp            # .cpp files; none for a module of headers
#     TESTS unsharp_mask_test.cpp         # GoogleTest files, run by ctest as one program
#     TEST_USES imagefiles                # modules that only the tests include
#     TEST_LINKS PkgConfig::tiff)         # libraries that only the tests call
#
# WIDGETS says that the module has windows: it gets Qt Widgets and its tests an application. PLAIN says that it
# has neither windows nor loops over pixels. Both kinds are optimised little, which builds them twice as fast;
# their files under PIXELS, in place of SOURCES, are optimised fully.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

find_program(CCACHE ccache)
if(CCACHE)
  # Without this sloppiness nothing that uses a precompiled header is cached.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
      CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1 ${CCACHE})
endif()
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(TBB REQUIRED)
find_package(Qt6 REQUIRED COMPONENTS Core Widgets Svg Test)
pkg_check_modules(pixman REQUIRED IMPORTED_TARGET pixman-1)
pkg_check_modules(lcms2 REQUIRED IMPORTED_TARGET lcms2)
pkg_check_modules(jpeg REQUIRED IMPORTED_TARGET libjpeg)
pkg_check_modules(openjpeg REQUIRED IMPORTED_TARGET libopenjp2)
pkg_check_modules(tiff QUIET IMPORTED_TARGET libtiff-4)  # for tests and benchmarks

option(BL_TESTS "build the tests; without them nothing is needed that only they need" ON)
if(BL_TESTS)
  find_package(GTest REQUIRED)
endif()

# Every module may end up in a plug-in.
add_compile_options(-fPIC)
add_compile_options(-Wall -Wextra)
# LittleCMS may ask for -pthread, and only targets with the same options can share a precompiled header.
add_compile_options(${lcms2_CFLAGS_OTHER})
if(CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
  add_compile_options(-Werror)  # later ones find more to warn of, which must not stop a build on a newer system
endif()
# Multiplications and additions stay separate, so that every processor gives the same pixels.
add_compile_options(-ffp-contract=off)
# Nobody looks at floating-point exceptions, and only without them loops with conditions are vectorised.
add_compile_options(-fno-trapping-math)
if(CMAKE_SYSTEM_PROCESSOR STREQUAL "x86_64")
  add_compile_options(-march=x86-64-v2)
endif()
# These warnings of the optimiser are wrong too often to stop a build.
add_compile_options(-Wno-error=array-bounds -Wno-error=stringop-overflow -Wno-error=stringop-overread
                    -Wno-error=maybe-uninitialized -Wno-error=restrict -Wno-error=free-nonheap-object)

set(BL_SANITIZE OFF CACHE STRING "ON builds with address and undefined-behaviour checks, thread with that for races")
if(BL_SANITIZE STREQUAL "thread")
  add_compile_options(-fsanitize=thread -fno-omit-frame-pointer)
  add_link_options(-fsanitize=thread)
elseif(BL_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  # Indices of containers and spans, and empty optionals.
  add_compile_definitions(_GLIBCXX_ASSERTIONS)
  add_link_options(-fsanitize=address,undefined)
endif()

enable_testing()
# The leak check guesses where loaded libraries keep their thread-local data, and now and then crashes on a wrong guess.
set(BL_TEST_ENVIRONMENT QT_QPA_PLATFORM=offscreen ASAN_OPTIONS=intercept_tls_get_addr=0
  LSAN_OPTIONS=suppressions=${PROJECT_SOURCE_DIR}/tests/leaks_of_libraries.txt:print_suppressions=0
  TSAN_OPTIONS=suppressions=${PROJECT_SOURCE_DIR}/tests/races_of_libraries.txt)
include(${CMAKE_CURRENT_LIST_DIR}/precompiled.cmake)
include(${CMAKE_CURRENT_LIST_DIR}/units.cmake)
include(${CMAKE_CURRENT_LIST_DIR}/order.cmake)

if(BL_TESTS)
  add_library(bl_widget_test_main OBJECT EXCLUDE_FROM_ALL ${PROJECT_SOURCE_DIR}/tests/widget_test_main.cpp)
  bl_precompiled(bl_widget_test_main windows_tests)
endif()

# Sets `folder` to the path of a module below the root, or to nothing when there is none.
function(bl_module_folder name folder)
  set(found "")
  foreach(candidate plugin/${name} ${name})
    if(EXISTS ${PROJECT_SOURCE_DIR}/${candidate}/CMakeLists.txt)
      set(found ${candidate})
      break()
    endif()
  endforeach()
  set(${folder} "${found}" PARENT_SCOPE)
endfunction()

function(bl_target_name name target)
  string(REPLACE "/" "_" plain ${name})
  set(${target} bl_${plain} PARENT_SCOPE)
endfunction()

# Adds a module's folder to the build, once.
function(bl_need name)
  get_property(added GLOBAL PROPERTY BL_ADDED)
  if(name IN_LIST added)
    return()
  endif()
  set_property(GLOBAL APPEND PROPERTY BL_ADDED ${name})
  bl_module_folder(${name} folder)
  if(NOT folder)
    message(FATAL_ERROR "There is no module \"${name}\": no CMakeLists.txt in plugin/${name} or ${name}.")
  endif()
  add_subdirectory(${PROJECT_SOURCE_DIR}/${folder} ${PROJECT_BINARY_DIR}/${folder})
endfunction()

# Adds the modules to the build and sets `targets` to what to link with for them.
function(bl_use modules targets)
  set(used "")
  foreach(module IN LISTS modules)
    bl_need(${module})
    bl_target_name(${module} target)
    list(APPEND used ${target})
  endforeach()
  set(${targets} "${used}" PARENT_SCOPE)
endfunction()

function(bl_need_everything)
  file(GLOB_RECURSE lists RELATIVE ${PROJECT_SOURCE_DIR} CONFIGURE_DEPENDS
       interfaces/CMakeLists.txt plugin/CMakeLists.txt launcher/CMakeLists.txt qtdialogs/CMakeLists.txt
       netservices/CMakeLists.txt tests/CMakeLists.txt bench/CMakeLists.txt)
  foreach(list IN LISTS lists)
    get_filename_component(name ${list} DIRECTORY)
    string(REGEX REPLACE "^plugin/" "" name ${name})
    bl_need(${name})
  endforeach()
endfunction()

# Stops the configure step when a file includes a header of a module that its own doesn't name.
function(bl_check_includes name files allowed keyword)
  list(REMOVE_ITEM files "")
  foreach(file IN LISTS files)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${file})
    file(STRINGS ${file} lines REGEX "^#include \"[^\"]+/")
    foreach(line IN LISTS lines)
      string(REGEX REPLACE "^#include \"([^\"]+)/[^\"]+\".*" "\\1" owner "${line}")
      bl_module_folder(${owner} folder)
      while(NOT folder AND owner MATCHES "/")
        string(REGEX REPLACE "/[^/]+$" "" owner ${owner})
        bl_module_folder(${owner} folder)
      endwhile()
      if(folder AND NOT owner STREQUAL name AND NOT owner IN_LIST allowed)
        file(RELATIVE_PATH shown ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR}/${file})
        message(FATAL_ERROR
          "${shown} has ${line}, but module \"${name}\" doesn't use \"${owner}\".\n"
          "If it may depend on it (docs/architecture.md has the order), add ${owner} to ${keyword} in the "
          "folder's CMakeLists.txt; otherwise declare what is needed as an interface and let host/ fill it in.")
      endif()
    endforeach()
  endforeach()
endfunction()

# Sets `headers` to those of the current folder, and of the folders below it that aren't modules themselves.
function(bl_own_headers headers)
  file(GLOB_RECURSE found RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS *.h)
  file(GLOB modules RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} */CMakeLists.txt)
  foreach(module IN LISTS modules)
    get_filename_component(folder ${module} DIRECTORY)
    list(FILTER found EXCLUDE REGEX "^${folder}/")
  endforeach()
  set(${headers} "${found}" PARENT_SCOPE)
endfunction()

# Adds to `sources` what Qt needs for those of `files` that declare signals. A .cpp file includes its "NAME.moc".
function(bl_moc files sources)
  set(all ${${sources}})
  list(REMOVE_ITEM files "")
  foreach(file IN LISTS files)
    file(STRINGS ${file} marks REGEX "^ *Q_OBJECT")
    if(NOT marks)
      continue()
    endif()
    get_filename_component(name ${file} NAME_WE)
    if(file MATCHES "\\.h$")
      file(RELATIVE_PATH included ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR}/${file})
      set(options -f ${included})
      set(made moc_${name}.cpp)
    else()
      set(options -i)
      set(made ${name}.moc)
    endif()
    add_custom_command(OUTPUT ${made} DEPENDS ${file} VERBATIM
      COMMAND Qt6::moc ${options} -o ${made} ${CMAKE_CURRENT_SOURCE_DIR}/${file})
    list(APPEND all ${CMAKE_CURRENT_BINARY_DIR}/${made})
  endforeach()
  set(${sources} "${all}" PARENT_SCOPE)
endfunction()

function(bl_module name)
  cmake_parse_arguments(PARSE_ARGV 1 ARG "WIDGETS;PLAIN" ""
    "USES;LINKS;PUBLIC_LINKS;SOURCES;PIXELS;TESTS;TEST_USES;TEST_LINKS")
  if(ARG_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "bl_module(${name}): unknown words ${ARG_UNPARSED_ARGUMENTS}")
  endif()
  bl_target_name(${name} target)

  bl_check_order(${name} "${ARG_USES}")
  bl_use("${ARG_USES}" used)

  bl_own_headers(headers)
  bl_check_includes(${name} "${headers};${ARG_SOURCES};${ARG_PIXELS}" "${ARG_USES}" USES)

  if(ARG_WIDGETS)
    list(APPEND ARG_PUBLIC_LINKS Qt6::Widgets)
    set(kind windows)
    set(CMAKE_INCLUDE_CURRENT_DIR ON PARENT_SCOPE)
    bl_moc("${headers};${ARG_SOURCES}" ARG_SOURCES)
    set(test_kind windows_tests)
  elseif(ARG_PLAIN)
    set(kind plain)
    set(test_kind tests)
  else()
    set(kind computation)
    set(test_kind tests)
  endif()
  if(ARG_SOURCES OR ARG_PIXELS)
    add_library(${target} STATIC)
    bl_add_unit(${name} ${target} sources "${ARG_SOURCES}")
    bl_add_unit(${name} ${target} pixels "${ARG_PIXELS}" COMPILE_OPTIONS "${BL_OPTIMISE_computation}"
      SKIP_PRECOMPILE_HEADERS ${BL_SANITIZE})
    bl_precompiled(${target} ${kind})
    target_link_libraries(${target} PUBLIC ${used} ${ARG_PUBLIC_LINKS} PRIVATE ${ARG_LINKS})
    target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/plugin)
  else()
    add_library(${target} INTERFACE)
    target_link_libraries(${target} INTERFACE ${used} ${ARG_PUBLIC_LINKS} ${ARG_LINKS})
    target_include_directories(${target} INTERFACE ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/plugin)
  endif()

  if(ARG_TESTS AND NOT BL_TESTS)
    # Never built; it takes what the module's CMakeLists.txt goes on to say about its tests.
    add_library(${target}_test OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/empty.cpp)
  elseif(ARG_TESTS)
    bl_use("${ARG_TEST_USES}" test_used)
    bl_check_includes(${name} "${ARG_TESTS}" "${ARG_USES};${ARG_TEST_USES}" TEST_USES)
    bl_moc("${ARG_TESTS}" ARG_TESTS)
    add_executable(${target}_test)
    bl_add_unit(${name} ${target}_test tests "${ARG_TESTS}")
    bl_precompiled(${target}_test ${test_kind})
    target_link_libraries(${target}_test PRIVATE ${target} ${test_used} ${ARG_TEST_LINKS} GTest::gmock)
    if(ARG_WIDGETS)
      target_link_libraries(${target}_test PRIVATE bl_widget_test_main)
    else()
      target_link_libraries(${target}_test PRIVATE GTest::gtest_main)
    endif()
    set(home ${PROJECT_BINARY_DIR}/home/${target})
    file(MAKE_DIRECTORY ${home})
    add_test(NAME ${name} COMMAND ${target}_test --gtest_brief=1)
    set_tests_properties(${name} PROPERTIES TIMEOUT 1200
      ENVIRONMENT "HOME=${home};CUPS_SERVER=${home}/no-print-server;${BL_TEST_ENVIRONMENT}"
      # They would lead to the folders of the person who runs the tests.
      ENVIRONMENT_MODIFICATION "XDG_DATA_HOME=unset:;XDG_CONFIG_HOME=unset:;XDG_CACHE_HOME=unset:")
  endif()
endfunction()

# Has the library marld built with a target that loads it. The library is added to the build last, since its
# windows use modules of the plug-in.
function(bl_loads_dialog_library target)
  add_dependencies(${target} marld)
  set_property(GLOBAL PROPERTY BL_LOADS_DIALOG_LIBRARY ON)
endfunction()

# A benchmark program, built with the fast preset only: bl_bench(imaging_bench USES imaging SOURCES imaging_bench.cpp)
# RUNS names the programs and plug-ins that it starts.
function(bl_bench name)
  cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "USES;LINKS;RUNS;SOURCES")
  if(NOT CMAKE_BUILD_TYPE STREQUAL "Release")
    return()
  endif()
  find_package(benchmark QUIET)
  if(NOT benchmark_FOUND OR NOT tiff_FOUND)
    return()  # "tools/install-packages tests" brings them
  endif()
  bl_use("${ARG_USES}" used)
  bl_check_includes(bench "${ARG_SOURCES}" "${ARG_USES}" USES)
  add_executable(${name} ${ARG_SOURCES})
  target_link_libraries(${name} PRIVATE ${used} ${ARG_LINKS} benchmark::benchmark_main)
  if(ARG_RUNS)
    add_dependencies(${name} ${ARG_RUNS})
  endif()
endfunction()

# An acquire module that hosts find by its extension: bl_acquire_module(NAME USES ... SOURCES ...)
function(bl_acquire_module name)
  cmake_parse_arguments(PARSE_ARGV 1 ARG "" "" "USES;SOURCES")
  string(MAKE_C_IDENTIFIER ${name} target)
  bl_check_includes(${name} "${ARG_SOURCES}" "${ARG_USES}" USES)
  add_library(${target} MODULE ${ARG_SOURCES})
  set_target_properties(${target} PROPERTIES PREFIX "" SUFFIX ".8ba" OUTPUT_NAME ${name})
  target_compile_definitions(${target} PRIVATE BL_VERSION="${PROJECT_VERSION}")
  bl_use("${ARG_USES}" used)
  target_link_libraries(${target} PRIVATE ${used})
endfunction()
