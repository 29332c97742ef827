# `cmake --install` lays out what another project finds with find_package(Bedrock).

include(CMakePackageConfigHelpers)
install(TARGETS Platform Pictor Bedrock EXPORT BedrockTargets LIBRARY DESTINATION lib/Bedrock)
# These need packages that only the library's sources use.
set(internal_headers RapidJson Valijson PipelineContext OpenJpeg JpegDecompressor QBTiffCodec ExrChunkCheck ExrChunkStream ExrFile
    TiffCodec TiffDirectory TiffFrameBase TiffHandle TiffPlanes TiffReader TiffRows TiffWriter)
list(JOIN internal_headers "|" internal_headers)
install(DIRECTORY Foundation/Platform Foundation/Pictor Foundation/Bedrock DESTINATION include/Bedrock
    FILES_MATCHING PATTERN "*.h" PATTERN "*.def" PATTERN "Tests" EXCLUDE REGEX "/(${internal_headers})\\.h$" EXCLUDE)
install(EXPORT BedrockTargets NAMESPACE Bedrock:: DESTINATION lib/cmake/Bedrock)
configure_package_config_file(cmake/BedrockConfig.cmake.in ${CMAKE_BINARY_DIR}/BedrockConfig.cmake
    INSTALL_DESTINATION lib/cmake/Bedrock)
write_basic_package_version_file(${CMAKE_BINARY_DIR}/BedrockConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_BINARY_DIR}/BedrockConfig.cmake ${CMAKE_BINARY_DIR}/BedrockConfigVersion.cmake
    DESTINATION lib/cmake/Bedrock)

# The terms of what is compiled in, as its packages bring them. libbacktrace comes with GCC, also where clang links it.
install(FILES /usr/share/doc/rapidjson-dev/copyright
    DESTINATION share/doc/Bedrock RENAME RapidJSON-copyright.txt OPTIONAL)
install(FILES ${VALIJSON_INCLUDE_DIR}/../share/doc/libvalijson-dev/copyright
    DESTINATION share/doc/Bedrock RENAME valijson-copyright.txt OPTIONAL)
string(REGEX MATCH "/gcc/[^/]+/([0-9]+)" gcc_folder "${CMAKE_CXX_IMPLICIT_LINK_DIRECTORIES}")
install(FILES /usr/share/doc/gcc-${CMAKE_MATCH_1}-base/copyright
    DESTINATION share/doc/Bedrock RENAME libbacktrace-copyright.txt OPTIONAL)

if(BEDROCK_TESTS)
    set(installed ${CMAKE_BINARY_DIR}/Installed)
    add_test(NAME Installation.IsLaidOut COMMAND sh -c # without what an earlier build has left there
        "rm -rf Installed && '${CMAKE_COMMAND}' --install . --prefix \"$PWD/Installed\"")
    add_test(NAME Installation.ServesAnotherProject COMMAND ${CMAKE_CTEST_COMMAND}
        --build-and-test ${CMAKE_SOURCE_DIR}/Examples/OtherProject ${CMAKE_BINARY_DIR}/OtherProject --build-generator Ninja
        --build-options -DCMAKE_PREFIX_PATH=${installed} -DCMAKE_CXX_FLAGS=${CMAKE_CXX_FLAGS}
        -DCMAKE_CXX_VISIBILITY_PRESET=hidden --test-command app)
    add_test(NAME Installation.CanBeOpenedAtRunTime
        COMMAND sh -c "ldd '${installed}/lib/Bedrock/Bedrock.so' | { ! grep 'not found'; }")
    add_test(NAME Installation.HeadersNeedOnlyLibtiff WORKING_DIRECTORY ${installed}/include/Bedrock COMMAND sh -c
        "find . -name '*.h' -printf '#include \"%P\"\\n' | '${CMAKE_CXX_COMPILER}' -std=gnu++20 -I. -M -x c++ - > /dev/null &&
        ! grep -rP '^#include <(?!(dirent|dlfcn|fcntl|pthread|tiff|unistd)[.]h|sys/)[^>]*[./]' .")
    add_test(NAME Installation.HeadersMayFollowAMacroNamedHandle # which a common geometry kernel has
        COMMAND sh -c "! grep -r '\\<Handle *(' '${installed}/include'")
    add_test(NAME Installation.ExportsNeitherRapidJsonNorValijson COMMAND sh -c
        "'${CMAKE_NM}' -D --defined-only '${installed}/lib/Bedrock/Bedrock.so' | { ! grep -E ' _Z[A-Z]*(9rapidjson|8valijson)'; }")
    set_tests_properties(Installation.ServesAnotherProject PROPERTIES ENVIRONMENT PLATFORM_STATE=${CMAKE_BINARY_DIR}/OtherProject/State)
    set_tests_properties(Installation.IsLaidOut PROPERTIES FIXTURES_SETUP installation)
    set_tests_properties(Installation.ServesAnotherProject Installation.CanBeOpenedAtRunTime Installation.HeadersNeedOnlyLibtiff
        Installation.HeadersMayFollowAMacroNamedHandle Installation.ExportsNeitherRapidJsonNorValijson
        PROPERTIES FIXTURES_REQUIRED installation)
    find_program(CLANG clang++)
    if(CLANG)
        add_test(NAME Installation.ServesClang COMMAND ${CLANG} -std=gnu++20 -I${installed}/include/Bedrock
            -c ${CMAKE_SOURCE_DIR}/Examples/OtherProject/Rails.cpp -o ${CMAKE_BINARY_DIR}/Rails.clang.o)
        set_tests_properties(Installation.ServesClang PROPERTIES FIXTURES_REQUIRED installation)
    endif()
endif()
