# Packages of the system that the rooms link; packages.txt names where they come from.

find_package(Threads REQUIRED)
find_package(ZLIB REQUIRED)
find_library(DEFLATE_LIBRARY deflate REQUIRED) # its checksums and its inflating are several times faster than zlib's
find_package(PNG REQUIRED)
find_package(JPEG REQUIRED)
find_package(TIFF 4.5 REQUIRED)
find_package(ICU REQUIRED COMPONENTS uc i18n)
find_package(LibXml2 REQUIRED)
find_package(LibXslt REQUIRED)
find_package(SQLite3 REQUIRED)
find_package(OpenSSL REQUIRED COMPONENTS Crypto)
set(CMAKE_MESSAGE_LOG_LEVEL NOTICE) # Debian's package explains at length that it comes without its Python library
find_package(Imath CONFIG REQUIRED)
unset(CMAKE_MESSAGE_LOG_LEVEL)
find_package(OpenEXR 3.1 CONFIG REQUIRED)
find_package(TBB CONFIG REQUIRED)
# Only the headers of these are used: the libraries are loaded when first needed (Platform/Base/LazyLibrary.h).
find_package(CURL REQUIRED)
find_package(Fontconfig REQUIRED)
find_package(Freetype REQUIRED)
find_path(GEOTIFF_HEADERS geotiff/geotiff.h REQUIRED)
find_path(PROJ_HEADERS proj.h REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(GSF REQUIRED libgsf-1)
pkg_check_modules(OPENJPEG REQUIRED IMPORTED_TARGET libopenjp2>=2.5)
pkg_check_modules(LCMS REQUIRED IMPORTED_TARGET lcms2)

# valijson is only headers. Where its package is not installed, it is unpacked below build/.
set(valijson_headers ${CMAKE_SOURCE_DIR}/build/valijson/usr/include)
find_path(VALIJSON_INCLUDE_DIR valijson/validator.hpp PATHS ${valijson_headers})
if(NOT VALIJSON_INCLUDE_DIR)
    execute_process(COMMAND bash -c "source cmake/prepare.sh && unpack_valijson"
        WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} COMMAND_ERROR_IS_FATAL ANY)
    find_path(VALIJSON_INCLUDE_DIR valijson/validator.hpp PATHS ${valijson_headers} REQUIRED)
endif()
add_library(valijson INTERFACE IMPORTED)
target_include_directories(valijson INTERFACE ${VALIJSON_INCLUDE_DIR})
target_compile_definitions(valijson INTERFACE VALIJSON_USE_EXCEPTIONS=1) # without it, it aborts

if(BEDROCK_TESTS)
    find_package(GTest REQUIRED)
endif()
if(BEDROCK_BENCHMARKS)
    find_package(benchmark REQUIRED)
endif()
