# Writes the C++ file OUTPUT, which contains the text of each shader. SHADERS lists their files, separated by "|".
string(REPLACE "|" ";" SHADERS "${SHADERS}")
set(TEXTS)
foreach(SHADER ${SHADERS})
  get_filename_component(NAME ${SHADER} NAME)
  get_filename_component(FOLDER ${SHADER} DIRECTORY)
  file(READ ${SHADER} TEXT)
  while(TEXT MATCHES "#include \"([^\"]+)\"")
    set(INCLUDED ${CMAKE_MATCH_1})
    file(READ ${FOLDER}/${INCLUDED} PART)
    string(REPLACE "#include \"${INCLUDED}\"" "${PART}" TEXT "${TEXT}")
  endwhile()
  string(APPEND TEXTS "    {\"${NAME}\", R\"GLSL(${TEXT})GLSL\"},\n")
endforeach()
string(SHA256 DIGEST "${TEXTS}")
string(SUBSTRING ${DIGEST} 0 16 DIGEST)
file(WRITE ${OUTPUT} "#include \"host/shaders/shader_texts.h\"

#include <string>
#include <utility>

#include \"base/fatal.h\"

namespace ivra {

static constexpr std::pair<std::string_view, std::string_view> texts[] = {
${TEXTS}};

std::string_view shader_text(std::string_view file) {
    for (const auto& [name, text] : texts)
        if (name == file) return text;
    fatal(\"no shader is named '%s'\", std::string(file).c_str());
}

std::string_view shaders_digest() {
    return \"${DIGEST}\";
}

}  // namespace ivra
")
