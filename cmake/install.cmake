# What `cmake --install` installs: libraries, headers, and the files with which CMake and pkg-config find them. The installed folder may be
# moved, because these files and the libraries find each other by relative paths.
include(GNUInstallDirs)
include(CMakePackageConfigHelpers)

set(headerFolder ${CMAKE_INSTALL_INCLUDEDIR}/vantile)
file(RELATIVE_PATH librariesFromPrograms ${CMAKE_INSTALL_FULL_BINDIR} ${CMAKE_INSTALL_FULL_LIBDIR})
file(RELATIVE_PATH headersFromLibraries ${CMAKE_INSTALL_FULL_LIBDIR} ${CMAKE_INSTALL_FULL_INCLUDEDIR}/vantile)
set(CMAKE_INSTALL_RPATH "$ORIGIN;$ORIGIN/${librariesFromPrograms}")

install(EXPORT Vantile FILE VantileConfig.cmake NAMESPACE Vantile:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Vantile)
write_basic_package_version_file(VantileConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_BINARY_DIR}/VantileConfigVersion.cmake DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Vantile)

# vantile_install_library(name description libraries...) installs a library that needs the other libraries and includes their headers.
function(vantile_install_library name description)
  set_target_properties(${name} PROPERTIES VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR})
  install(TARGETS ${name} EXPORT Vantile INCLUDES DESTINATION ${headerFolder})

  list(JOIN ARGN ", " requirements)
  configure_file(cmake/library.pc.in ${name}.pc @ONLY)
  install(FILES ${CMAKE_BINARY_DIR}/${name}.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
endfunction()

# vantile_install_headers(headers...) installs headers under the paths that they have in the source tree.
function(vantile_install_headers)
  foreach(header ${ARGN})
    cmake_path(GET header PARENT_PATH folder)
    install(FILES ${header} DESTINATION ${headerFolder}/${folder})
  endforeach()
endfunction()

install(DIRECTORY include/ DESTINATION ${headerFolder} FILES_MATCHING PATTERN "*.h")

# A host that calls KQ_DB_Rout needs the records of that protocol and the headers that they include. One of them includes kqvm80.h by its
# path in the source tree.
vantile_install_headers(include/kqvm80.h
  hostapi/database/dbadmin.h hostapi/database/dbblock.h hostapi/database/dbcatalog.h hostapi/database/dbcodes.h hostapi/database/dbprofile.h
  hostapi/formats/decimal.h platform/draw/constants.h platform/draw/font.h platform/draw/geometry.h platform/support/transactionoutcome.h)

# So does an application that supplies a server for documents.
vantile_install_headers(
  platform/com/ole.h platform/com/olepicture.h platform/draw/bitmap.h platform/draw/dc.h platform/draw/device.h platform/draw/mapping.h
  platform/draw/metafile.h platform/draw/region.h platform/draw/style.h platform/window/cursor.h platform/window/window.h)
