/*
 * Words the hints and notes about settings that will be lost; both take their reason from one
 * function, where a missing file outranks a failed save.
 */
#include "host/ui/menu_page.h"

#include "base/environment.h"

namespace ivra {

std::string why_no_settings_file() {
    return env_text("IVRA_CONFIG") == "none" ? "IVRA_CONFIG=none" : "the settings file cannot be read";
}

static std::string why_not_saved(const Choices& choices) {
    if (choices.file().empty()) return "(" + why_no_settings_file() + ")";
    return choices.has_failed_to_save() ? "(the settings file cannot be written)" : "";
}

std::string ended_hint(std::string text, const Choices& choices) {
    const std::string reason = why_not_saved(choices);
    // "These apply" becomes "These apply." or "These apply, but are not saved (IVRA_CONFIG=none)."
    return text + (reason.empty() ? "." : ", but are not saved " + reason + ".");
}

std::string not_saved_note(const Choices& choices) {
    const std::string reason = why_not_saved(choices);
    return reason.empty() ? "" : "Not saved " + reason + ".";
}

}  // namespace ivra
