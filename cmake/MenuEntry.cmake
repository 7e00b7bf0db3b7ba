# Runs with `cmake --install`: an entry in the desktop's menu that opens the installed suite.
if(NOT "$ENV{DESTDIR}" STREQUAL "")
  return() # a package, not the user's own folder
endif()
set(menu "$ENV{XDG_DATA_HOME}")
if(menu STREQUAL "")
  set(menu "$ENV{HOME}/.local/share")
endif()
get_filename_component(folder "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
string(REPLACE "%" "%%" command "${folder}/run-suite")
string(REGEX REPLACE "([\"`$])" [[\\\\\1]] command "${command}")
message(STATUS "Installing: ${menu}/applications/ravolt.desktop")
file(WRITE "${menu}/applications/ravolt.desktop" "[Desktop Entry]
Type=Application
Name=Ravolt
Comment=Live charts for traders
Categories=Office;Finance;
Exec=\"${command}\"
Icon=${folder}/ravolt.png
StartupWMClass=ravolt
")
