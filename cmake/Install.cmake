# `cmake --install` lays out what another project finds with find_package(Bedrock).

include(CMakePackageConfigHelpers)
install(TARGETS Platform Pictor Bedrock EXPORT BedrockTargets LIBRARY DESTINATION lib/Bedrock)
install(DIRECTORY Foundation/Platform Foundation/Pictor Foundation/Bedrock DESTINATION include/Bedrock
    FILES_MATCHING PATTERN "*.h" PATTERN "*.def" PATTERN "Tests" EXCLUDE)
install(EXPORT BedrockTargets NAMESPACE Bedrock:: DESTINATION lib/cmake/Bedrock)
configure_package_config_file(cmake/BedrockConfig.cmake.in ${CMAKE_BINARY_DIR}/BedrockConfig.cmake
    INSTALL_DESTINATION lib/cmake/Bedrock)
write_basic_package_version_file(${CMAKE_BINARY_DIR}/BedrockConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_BINARY_DIR}/BedrockConfig.cmake ${CMAKE_BINARY_DIR}/BedrockConfigVersion.cmake
    DESTINATION lib/cmake/Bedrock)
