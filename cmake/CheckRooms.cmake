# Checks the includes against the list of rooms in ARCHITECTURE.md: cmake -P cmake/CheckRooms.cmake
#
# - A header includes only rooms that are listed before its own.
# - A source includes no layer after its own. A layer is a library or, in Bedrock, a top-level room with its sub-rooms.
#   All rooms before Archive are one layer, the ground; so are Geometry and Numerics together.
# - A line ".../" stands for all folders of its room that are not listed; they may include each other.
# - Every folder that makes a room is listed.
# - The sources directly in Bedrock/ wire the rooms together and may include any.

set(root ${CMAKE_CURRENT_LIST_DIR}/..)
set(place 0)
file(STRINGS ${root}/ARCHITECTURE.md lines REGEX "^  +([A-Z][A-Za-z]*|\\.\\.\\.)/( |$)")
foreach(line IN LISTS lines)
    string(REGEX MATCH "^( +)([A-Za-z.]+)" _ "${line}")
    string(LENGTH "${CMAKE_MATCH_1}" indent)
    set(room_at_${indent} ${CMAKE_MATCH_2})
    math(EXPR outer "${indent} - 2")
    if(outer GREATER 0)
        set(room_at_${indent} ${room_at_${outer}}/${CMAKE_MATCH_2})
    endif()
    math(EXPR place "${place} + 1")
    set(place_of_${room_at_${indent}} ${place})
endforeach()

# The room of a file, and its place in the list.
function(find_room file room place)
    while(file MATCHES "/")
        get_filename_component(file "${file}" DIRECTORY)
        get_filename_component(outer "${file}" DIRECTORY)
        if(NOT DEFINED place_of_${file} AND DEFINED place_of_${outer}/...)
            set(file ${outer}/...)
        endif()
        if(DEFINED place_of_${file})
            set(${room} ${file} PARENT_SCOPE)
            set(${place} ${place_of_${file}} PARENT_SCOPE)
            return()
        endif()
    endwhile()
    message(SEND_ERROR "ARCHITECTURE.md has no room for ${file}")
endfunction()

# The place of the layer that a room belongs to.
function(find_layer room layer)
    string(REGEX MATCH "^(Bedrock/[A-Za-z]+|[A-Za-z]+)" top ${room})
    if(top STREQUAL "Bedrock/Numerics")
        set(top Bedrock/Geometry)
    elseif(top MATCHES "^Bedrock/" AND place_of_${top} LESS place_of_Bedrock/Archive)
        set(top Bedrock)
    endif()
    set(${layer} ${place_of_${top}} PARENT_SCOPE)
endfunction()

file(GLOB_RECURSE lists RELATIVE ${root}/Foundation ${root}/Foundation/*CMakeLists.txt)
foreach(list IN LISTS lists)
    get_filename_component(room "${list}" DIRECTORY)
    get_filename_component(outer "${room}" DIRECTORY)
    file(STRINGS ${root}/Foundation/${list} calls REGEX "^(bedrock_room|pictor_format)\\(")
    if(calls AND NOT DEFINED place_of_${room} AND NOT DEFINED place_of_${outer}/...)
        message(SEND_ERROR "ARCHITECTURE.md does not list the room ${room}")
    endif()
endforeach()

file(GLOB_RECURSE files RELATIVE ${root}/Foundation ${root}/Foundation/*.h ${root}/Foundation/*.cpp)
list(FILTER files EXCLUDE REGEX "Tests/|^Testing/|^Bedrock/[^/]*\\.cpp$")
foreach(file IN LISTS files)
    find_room(${file} own_room own_place)
    find_layer(${own_room} own_layer)
    file(STRINGS ${root}/Foundation/${file} includes REGEX "^#include \"(Platform|Pictor|Bedrock)/")
    foreach(include IN LISTS includes)
        string(REGEX REPLACE "[^\"]*\"([^\"]*)\".*" "\\1" include "${include}")
        find_room("${include}" room place)
        find_layer(${room} layer)
        if(file MATCHES "\\.h$" AND place GREATER own_place)
            message(SEND_ERROR "${file} includes ${include}, whose room ARCHITECTURE.md lists after its own")
        elseif(layer GREATER own_layer)
            message(SEND_ERROR "${file} includes ${include} of a higher layer; use a hook that the wiring fills")
        endif()
    endforeach()
endforeach()
