# bedrock_room(<room> LIBRARY <library> SOURCES <file>... [LINK <target>...] [TESTS <file>...])
#
# A room is one object library inside Platform, Pictor or Bedrock, and one test program `<room>_tests`. SOURCES stand in load
# order: the library runs its initialisers as the files are listed. LINK names the packages that only this room calls.
function(bedrock_room room)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "LIBRARY" "SOURCES;LINK;TESTS")
    if(arg_SOURCES)
        set(objects ${arg_LIBRARY}_${room})
        add_library(${objects} OBJECT ${arg_SOURCES})
        target_link_libraries(${objects} PRIVATE ${arg_LINK} $<TARGET_PROPERTY:${arg_LIBRARY},INTERFACE_LINK_LIBRARIES>)
        target_include_directories(${objects} PRIVATE ${CMAKE_SOURCE_DIR}/Foundation)
        target_sources(${arg_LIBRARY} PRIVATE $<TARGET_OBJECTS:${objects}>)
        target_link_libraries(${arg_LIBRARY} PRIVATE ${arg_LINK})
    endif()
    if(BEDROCK_TESTS AND arg_TESTS)
        add_executable(${room}_tests ${arg_TESTS})
        target_link_libraries(${room}_tests PRIVATE ${arg_LIBRARY} TestMain ${arg_LINK})
        target_precompile_headers(${room}_tests REUSE_FROM TestMain)
        set_target_properties(${room}_tests PROPERTIES
            CROSSCOMPILING_EMULATOR ${CMAKE_SOURCE_DIR}/Foundation/Testing/in-own-folder) # ctest starts them through it
        gtest_discover_tests(${room}_tests DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 TEST_PREFIX ${room}.
            PROPERTIES TIMEOUT 300)
    endif()
endfunction()

# A shared library of the house. It is named without "lib", since code takes module names from file names.
function(bedrock_library library)
    cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;PUBLIC")
    add_library(${library} SHARED ${arg_SOURCES})
    add_library(Bedrock::${library} ALIAS ${library})
    set_target_properties(${library} PROPERTIES PREFIX "" LINKER_LANGUAGE CXX INSTALL_RPATH "$ORIGIN"
        BUILD_WITH_INSTALL_RPATH ON) # the build's own search path would have empty entries, which mean the current folder
    # An application's function of the same name must not replace the library's. Platform is the exception: its own calls
    # of malloc and free have to reach whichever allocator the process uses.
    if(NOT library STREQUAL "Platform")
        target_link_options(${library} PRIVATE -Wl,-Bsymbolic-functions)
    endif()
    target_link_options(${library} PRIVATE -Wl,--version-script=${CMAKE_SOURCE_DIR}/cmake/Exports.map)
    set_property(TARGET ${library} APPEND PROPERTY LINK_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/Exports.map)
    target_include_directories(${library} PUBLIC
        $<BUILD_INTERFACE:${CMAKE_SOURCE_DIR}/Foundation> $<INSTALL_INTERFACE:include/Bedrock>)
    target_compile_features(${library} PUBLIC cxx_std_20)
    # What exists once in a process is found through symbols that the users of a library have in their own code, too:
    # programs export theirs (rdynamic) to the modules that they load.
    target_compile_options(${library} INTERFACE $<INSTALL_INTERFACE:-fvisibility=default>)
    target_link_options(${library} INTERFACE -rdynamic)
    # A library that only registers things at load time must stay linked though no symbol of it is called.
    target_link_options(${library} INTERFACE -Wl,--no-as-needed)
    target_link_libraries(${library} PUBLIC ${arg_PUBLIC})
endfunction()

# bedrock_module(<name> <source> <library>...): a module that programs load by its name, "<name>.dll".
function(bedrock_module module source)
    add_library(${module} MODULE ${source})
    target_link_libraries(${module} PRIVATE ${ARGN})
    set_target_properties(${module} PROPERTIES PREFIX "" SUFFIX ".dll")
endfunction()

if(BEDROCK_TESTS)
    include(GoogleTest)
endif()
