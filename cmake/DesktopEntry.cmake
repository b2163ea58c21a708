# Adds Ivra to the desktop's menu. The entry needs full paths, which only the install knows: a desktop looks for
# programs in other folders than a terminal, and does not find new icons at once.
set(PREFIX "${CMAKE_INSTALL_PREFIX}/")
cmake_path(ABSOLUTE_PATH PREFIX NORMALIZE)

# An argument in quotes has its own escapes. On top of these, every value has those of the file.
string(REGEX REPLACE "([\\\"`$])" "\\\\\\1" PROGRAM "${PREFIX}bin/ivra")
string(REPLACE "%" "%%" PROGRAM "\"${PROGRAM}\"")
if(PROGRAM MATCHES "%")
  # GNOME looks for the program before it reads "%%" as "%".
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
