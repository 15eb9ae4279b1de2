# What `cmake --install` gives a host: both libraries, their headers, and the package NxPartWriter
# with the target NxPartWriter::nx_part_writer.
include(CMakePackageConfigHelpers)
set(package_folder ${CMAKE_INSTALL_LIBDIR}/cmake/${PROJECT_NAME})

install(TARGETS zek_framework nx_part_writer EXPORT libraries)
install(DIRECTORY framework DESTINATION ${NXPW_INCLUDE_FOLDER} FILES_MATCHING PATTERN *.h)
install(FILES host/Export.h host/NXConsumer.h host/NXConsumerOptions.h
  DESTINATION ${NXPW_INCLUDE_FOLDER}/host)

# The writer's own interface, and the model that it takes.
foreach(header ugw/writer/WriterInterface.h ugw/writer/session/SanitizePartName.h)
  cmake_path(GET header PARENT_PATH folder)
  install(FILES ${header} DESTINATION ${NXPW_INCLUDE_FOLDER}/${folder})
endforeach()
install(DIRECTORY sources/util DESTINATION ${NXPW_INCLUDE_FOLDER}/sources
  FILES_MATCHING PATTERN *.h PATTERN *.def)
install(DIRECTORY numeric DESTINATION ${NXPW_INCLUDE_FOLDER} FILES_MATCHING PATTERN *.h)

install(EXPORT libraries NAMESPACE ${PROJECT_NAME}:: FILE ${PROJECT_NAME}Config.cmake
  DESTINATION ${package_folder})
write_basic_package_version_file(${PROJECT_NAME}ConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/${PROJECT_NAME}ConfigVersion.cmake DESTINATION ${package_folder})
