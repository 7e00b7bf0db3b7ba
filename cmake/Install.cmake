# The installed suite may be read-only: bin/ravolt starts it, lib/ravolt holds programs and libraries, share/ravolt what they read.
set(INSTALL_PROGRAMS lib/ravolt)
set(INSTALL_DATA share/ravolt)

# deliver(<folder of the room> <name>): its files are found under this name beside the programs, built or installed.
function(deliver folder name)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR}/${folder} ${folder}/*)
  foreach(file IN LISTS files)
    configure_file(${folder}/${file} ${SUITE_FOLDER}/${name}/${file} COPYONLY)
  endforeach()
  install(DIRECTORY ${folder}/ DESTINATION ${INSTALL_DATA}/${name})
  install(CODE "
    file(MAKE_DIRECTORY \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${INSTALL_PROGRAMS}\")
    file(CREATE_LINK ../../${INSTALL_DATA}/${name} \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${INSTALL_PROGRAMS}/${name}\" SYMBOLIC)")
endfunction()

# launcher(<program> <name in the menu> <comment> <icon.svg> <keywords> <type of file>): the command bin/<program> and its entry in the
# desktop's menu. The file types are those of install/file-types.xml.
function(launcher program name comment icon keywords type)
  configure_file(${CMAKE_SOURCE_DIR}/cmake/install/launcher.in ${CMAKE_BINARY_DIR}/launchers/${program} @ONLY)
  install(PROGRAMS ${CMAKE_BINARY_DIR}/launchers/${program} DESTINATION bin)
  install(FILES ${icon} DESTINATION share/icons/hicolor/scalable/apps RENAME ${program}.svg)
  install(CODE "set(program ${program})\nset(name \"${name}\")\nset(comment \"${comment}\")
    set(keywords \"${keywords}\")\nset(type ${type})
    include(\"${CMAKE_SOURCE_DIR}/cmake/install/MenuEntry.cmake\")")
endfunction()

# A desktop learns new types of files from its databases. Packages leave that to the system that they are installed on.
function(desktop_databases)
  install(CODE [[
    if(NOT "$ENV{DESTDIR}")
      execute_process(COMMAND update-mime-database "${CMAKE_INSTALL_PREFIX}/share/mime" ERROR_QUIET)
      execute_process(COMMAND update-desktop-database "${CMAKE_INSTALL_PREFIX}/share/applications" ERROR_QUIET)
    endif()]])
endfunction()

install(FILES cmake/install/file-types.xml DESTINATION share/mime/packages RENAME ravolt.xml)
install(FILES cmake/install/ravolt.metainfo.xml DESTINATION share/metainfo)
configure_file(scripts/run-suite ${SUITE_FOLDER}/run-suite COPYONLY)
install(PROGRAMS scripts/run-suite DESTINATION ${INSTALL_PROGRAMS})
