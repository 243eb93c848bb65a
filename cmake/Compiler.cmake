# How everything is compiled: flags, the compiler cache, and three precompiled headers that all targets share.

# One cache serves every checkout on the machine: paths below the checkout count as relative, and a precompiled header
# counts as what its ".sum" file says.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
        CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
        CCACHE_MAXSIZE=15G ${CCACHE})
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang) # CMake would name the header a second time, with a path that the cache can't shorten
    set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -include-pch <PCH_FILE>)
endif()
find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()
# The linker would list what it has read without regard to blanks in names, and Ninja would link anew each time.
set(CMAKE_LINK_DEPENDS_USE_LINKER OFF)

if(SUITE_SANITIZE)
    add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer -g1)
    add_link_options(-fsanitize=address,undefined -Wl,--compress-debug-sections=zlib)
endif()
# Results must not depend on how the optimiser contracts or reorders floating-point arithmetic.
add_compile_options(-ffp-contract=off -fPIC)
add_compile_definitions(QT_NO_KEYWORDS)

# Each newer compiler and library warns of more, so a warning is an error on one release alone.
if(DEBIAN_RELEASE STREQUAL "12")
    set(strict -Werror)
endif()
add_library(suite_warnings INTERFACE)
target_compile_options(suite_warnings INTERFACE -Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual ${strict}
    -Wno-missing-field-initializers -Wno-missing-braces -Wno-unused-lambda-capture -Wno-address-of-packed-member
    -Wno-deprecated-declarations) # the standard library's own stable_sort sets this one off

# precompiled_header(KIND [OPTIONS flag...] [LINKS lib...] HEADERS header...)
function(precompiled_header kind)
    cmake_parse_arguments(A "" "" "OPTIONS;LINKS;HEADERS" ${ARGN})
    set(name precompiled_${kind})
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/${name}.cpp CONTENT "")
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/${name}.cpp)
    target_precompile_headers(${name} PRIVATE ${A_HEADERS})
    target_compile_options(${name} PRIVATE ${A_OPTIONS})
    target_link_libraries(${name} PRIVATE ${A_LINKS})
    set_target_properties(${name} PROPERTIES CXX_COMPILER_LAUNCHER "" USERS_OPTIONS "${A_OPTIONS}")
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.pch.sum
        CONTENT "${A_HEADERS} ${CMAKE_CXX_COMPILER_VERSION} ${Qt6_VERSION} ${GTest_VERSION}\n")
endfunction()

function(use_precompiled_header name kind)
    get_target_property(options precompiled_${kind} USERS_OPTIONS)
    target_compile_options(${name} PRIVATE ${options})
    target_precompile_headers(${name} REUSE_FROM precompiled_${kind})
endfunction()

set(standard_headers <algorithm> <array> <bit> <charconv> <chrono> <cmath> <cstdint> <cstring> <deque> <filesystem>
    <fstream> <functional> <limits> <map> <memory> <numeric> <optional> <set> <span> <sstream> <string> <string_view>
    <unordered_map> <utility> <variant> <vector>)
# Under the sanitisers the code that calculates is optimised a little, so that its tests run quickly; windows and the
# tests themselves are not, so that they compile quickly.
precompiled_header(standard OPTIONS $<$<BOOL:${SUITE_SANITIZE}>:-O1> HEADERS ${standard_headers})
precompiled_header(windows LINKS Qt6::Widgets HEADERS ${standard_headers} <QtWidgets>)
precompiled_header(tests LINKS Qt6::Widgets GTest::gmock HEADERS ${standard_headers} <QtWidgets> <gmock/gmock.h>)

# Qt would write the checkout's path into every test's command line, and no other checkout could use the cached result.
set_target_properties(Qt6::Test PROPERTIES INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB)
set(CMAKE_AUTOGEN_ORIGIN_DEPENDS OFF)
