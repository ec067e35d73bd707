# Builds the web client into the program: the archive that is named, or else the folder beside this file.
set(TARNEL_WEB_CLIENT_ARCHIVE "" CACHE FILEPATH
    "ZIP archive of the web client to build in, with its files in the folder tarnel_web_client")

set(archive ${TARNEL_WEB_CLIENT_ARCHIVE})
if(NOT archive)
    set(archive ${CMAKE_CURRENT_BINARY_DIR}/tarnel_web_client.zip)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS ${CMAKE_CURRENT_LIST_DIR}/tarnel_web_client/*)
    add_custom_command(OUTPUT ${archive}
                       COMMAND ${CMAKE_COMMAND} -E tar cf ${archive} --format=zip tarnel_web_client
                       WORKING_DIRECTORY ${CMAKE_CURRENT_LIST_DIR}
                       DEPENDS ${files}
                       VERBATIM)
endif()

set_source_files_properties(${archive} PROPERTIES QT_RESOURCE_ALIAS tarnel_web_client.zip)
qt_add_resources(http_request_processor web_client PREFIX /http_request_processor_impl FILES ${archive})
