# How every target is compiled and linked.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS ON)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# Programs, libraries and modules stand side by side, as in an installation: modules are looked for beside the program.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

# A change inside a library links that library alone, not every program that loads it.
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE}) # for precompiled headers
endif()
find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

# These bind behaviour, not taste: faults are thrown as exceptions from any instruction (non-call-exceptions), modules unload
# (gnu-unique), sums have one result (fp-contract), file layouts are read through casts (strict-aliasing), a null `this` in
# a getter stays testable (null-pointer-checks), and memory filled by operator new keeps its fill (lifetime-dse).
set(BEDROCK_BINDING_FLAGS -fnon-call-exceptions -fasynchronous-unwind-tables -ffp-contract=off -fno-strict-aliasing
    -fno-delete-null-pointer-checks $<$<CXX_COMPILER_ID:GNU>:-fno-gnu-unique> $<$<CXX_COMPILER_ID:GNU>:-fno-lifetime-dse>)
if(NOT CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    # Headers of libraries that come with g++, such as backtrace.h.
    execute_process(COMMAND g++ -print-file-name=include OUTPUT_VARIABLE gcc_include OUTPUT_STRIP_TRAILING_WHITESPACE)
    add_compile_options("SHELL:-idirafter ${gcc_include}")
endif()
# ccache may name a source as seen from the build folder.
add_compile_options(${BEDROCK_BINDING_FLAGS} -ffile-prefix-map=${CMAKE_SOURCE_DIR}=. -ffile-prefix-map=../..=.)
add_compile_options(-pthread) # as some packages ask: a precompiled header serves only sources with its flags

add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Woverloaded-virtual -Wmissing-declarations)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    add_compile_options(-Wsuggest-override -Wduplicated-cond -Wduplicated-branches -Wshadow=local
        -Werror=conditionally-supported)
endif()
if(BEDROCK_WERROR)
    add_compile_options(-Werror)
endif()
