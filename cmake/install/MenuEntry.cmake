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
Keywords=${keywords}
Categories=Office;Finance;
MimeType=${type};
Exec=\"${command}\" %f
Icon=${program}
StartupWMClass=${program}
")
