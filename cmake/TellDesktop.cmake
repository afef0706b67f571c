# The last step of cmake --install.

# Desktops leave out an entry whose program they don't find, and their PATH may lack the folder.
file(GLOB entries "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/share/applications/domiva-*.desktop")
foreach(entry IN LISTS entries)
  file(READ "${entry}" text)
  string(REGEX REPLACE "Exec=([A-Za-z0-9]+)" "Exec=\"${CMAKE_INSTALL_PREFIX}/bin/\\1\"" text "${text}")
  file(WRITE "${entry}" "${text}")
endforeach()

# They find programs, kinds of files and icons by databases of their folders.
function(renew)
  if("$ENV{DESTDIR}" STREQUAL "")
    execute_process(COMMAND ${ARGV} RESULT_VARIABLE failure)
  else()
    set(failure "the files are only staged") # the database is that of the place where they end up
  endif()
  if(failure)
    list(JOIN ARGV " " command)
    message("Not done, since ${failure}. Please run: ${command}")
  endif()
endfunction()

set(share "${CMAKE_INSTALL_PREFIX}/share")
renew(update-mime-database "${share}/mime")
renew(update-desktop-database "${share}/applications")
set(icons "${share}/icons/hicolor")
if(EXISTS "${icons}/icon-theme.cache")
  renew(gtk-update-icon-cache --quiet --force --ignore-theme-index "${icons}")
elseif("$ENV{DESTDIR}" STREQUAL "")
  file(TOUCH "${icons}") # then running programs look into it again
endif()
