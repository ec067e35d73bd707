# Run during the build: writes the header OUTPUT with VERSION and, as the build number, the current UTC hour.
string(TIMESTAMP build_number "%y%m%d%H" UTC)
file(WRITE ${OUTPUT} "#pragma once\ninline constexpr char BuildVersion[] = \"${VERSION}.${build_number}\";\n")
