# Runs with `cmake --install`, when the prefix is known: the entry of ${program} in the desktop's menu.
get_filename_component(prefix "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
string(REPLACE "%" "%%" command "${prefix}/bin/${program}")
string(REGEX REPLACE "([\"`$])" [[\\\\\1]] command "${command}")
set(entry "$ENV{DESTDIR}${prefix}/share/applications/${program}.desktop")
message(STATUS "Installing: ${entry}")
file(WRITE "${entry}" "[Desktop Entry]
Type=Application
Name=${name}
Comment=${comment}
Categories=Office;Finance;
Exec=\"${command}\" %f
Icon=${prefix}/share/icons/hicolor/scalable/apps/${program}.svg
StartupWMClass=${program}
")
