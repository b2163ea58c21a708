# Adds Ivra to the desktop's application menu. The entry contains the full paths of the program and its icon. With only
# their names, the desktop might not find the program, and might show an old icon for a while.
set(PREFIX "${CMAKE_INSTALL_PREFIX}/")
cmake_path(ABSOLUTE_PATH PREFIX NORMALIZE)

# Escapes the program's path twice: here for the quoted argument, and below for the file format.
string(REGEX REPLACE "([\\\"`$])" "\\\\\\1" PROGRAM "${PREFIX}bin/ivra")
string(REPLACE "%" "%%" PROGRAM "\"${PROGRAM}\"")
if(PROGRAM MATCHES "%")
  # GNOME doesn't find a program with "%%" in its path. But it finds `env`, which then starts Ivra.
  set(PROGRAM "env ${PROGRAM}")
endif()
set(ICON "${PREFIX}share/ivra/data/ivra.svg")
string(REPLACE "\\" "\\\\" PROGRAM "${PROGRAM}")
string(REPLACE "\\" "\\\\" ICON "${ICON}")

set(ENTRY "${PREFIX}share/applications/ivra.desktop")
message(STATUS "Installing: $ENV{DESTDIR}${ENTRY}")
file(WRITE "$ENV{DESTDIR}${ENTRY}" "[Desktop Entry]
Type=Application
Name=Ivra
Comment=Plays arcade games
Exec=${PROGRAM}
Icon=${ICON}
Categories=Game;Emulator;
StartupWMClass=ivra
")
list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${ENTRY}")
