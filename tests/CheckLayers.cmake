# Fails if a source includes from a layer that stands above its own, or from another layer's impl/ folder.
#
#     cmake -DSOURCES=src -DLAYERS=common,model,... -P CheckLayers.cmake
cmake_minimum_required(VERSION 3.25)

string(REPLACE "," ";" layers ${LAYERS})
set(lower_layers)
foreach(layer IN LISTS layers)
    file(GLOB_RECURSE files ${SOURCES}/${layer}/*.cpp ${SOURCES}/${layer}/*.h)
    if(NOT files)
        message(SEND_ERROR "The layer ${layer} has no sources")
    endif()
    foreach(file IN LISTS files)
        file(STRINGS ${file} includes REGEX "^#include \"[^/\"]+/")
        foreach(include IN LISTS includes)
            string(REGEX REPLACE "^#include \"([^/]+)/.*" "\\1" used_layer "${include}")
            if(NOT used_layer STREQUAL layer AND (NOT used_layer IN_LIST lower_layers OR include MATCHES "/impl/"))
                message(SEND_ERROR "${file} must not ${include}")
            endif()
        endforeach()
    endforeach()
    list(APPEND lower_layers ${layer})
endforeach()
