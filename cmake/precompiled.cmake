# The libraries' headers take most of the compiler's time, so they are compiled once for each kind of target:
# computation, plain code, windows, and their tests. A file still includes all that it uses.

set(BL_HEADERS_computation
  algorithm array atomic chrono cmath cstdint cstring filesystem functional limits list map memory mutex numeric
  optional set span stdexcept string string_view thread unordered_map utility vector
  oneapi/tbb/blocked_range.h oneapi/tbb/parallel_for.h)
set(BL_HEADERS_plain ${BL_HEADERS_computation})
set(BL_HEADERS_windows ${BL_HEADERS_computation}
  QApplication QComboBox QImage QKeyEvent QLabel QLayout QLineEdit QMenu QPainter QPainterPath QPointer QPushButton
  QSlider QTimer QWidget)
set(BL_HEADERS_tests ${BL_HEADERS_computation} random gmock/gmock.h)
set(BL_HEADERS_windows_tests ${BL_HEADERS_windows} random gmock/gmock.h QTest)

set(BL_LINKS_computation TBB::tbb)
set(BL_LINKS_plain TBB::tbb)
set(BL_LINKS_windows TBB::tbb Qt6::Widgets)
set(BL_LINKS_tests TBB::tbb GTest::gmock)
set(BL_LINKS_windows_tests TBB::tbb GTest::gmock Qt6::Widgets Qt6::Test)

# Qt's own definitions name each test's folders, so that no two tests could share a header.
set_property(TARGET Qt6::Test PROPERTY INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB)

# Optimising takes long, above all for code that is full of run-time checks, and pays only where pixels are computed.
if(BL_SANITIZE)
  set(BL_OPTIMISE_computation -O1)
  set(BL_OPTIMISE_others -O0)
else()
  set(BL_OPTIMISE_computation -O3)
  set(BL_OPTIMISE_others -O1)
endif()
function(bl_optimise target kind)
  if(NOT kind STREQUAL "computation")
    target_compile_options(${target} PRIVATE ${BL_OPTIMISE_others})
  endif()
endfunction()

file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/empty.cpp CONTENT "")
set(kinds computation plain windows)
if(BL_TESTS)
  list(APPEND kinds tests windows_tests)
endif()
foreach(kind IN LISTS kinds)
  list(TRANSFORM BL_HEADERS_${kind} REPLACE ".+" "<\\0>" OUTPUT_VARIABLE headers)
  add_library(bl_precompiled_${kind} OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/empty.cpp)
  bl_optimise(bl_precompiled_${kind} ${kind})
  target_link_libraries(bl_precompiled_${kind} PRIVATE ${BL_LINKS_${kind}})
  target_precompile_headers(bl_precompiled_${kind} PRIVATE ${headers})
  # The compiler cache reads this in place of the precompiled header itself, which has some 200 MB.
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/CMakeFiles/bl_precompiled_${kind}.dir/cmake_pch.hxx.gch.sum
    CONTENT "${BL_HEADERS_${kind}} ${CMAKE_CXX_COMPILER_VERSION} ${Qt6_VERSION} ${TBB_VERSION} ${GTest_VERSION}")
endforeach()

function(bl_precompiled target kind)
  bl_optimise(${target} ${kind})
  target_link_libraries(${target} PRIVATE ${BL_LINKS_${kind}})
  if(NOT BL_EACH_FILE_ALONE)
    target_precompile_headers(${target} REUSE_FROM bl_precompiled_${kind})
  endif()
endfunction()
