#include "host/menu_kit/menu_kit.h"

#include <SDL3/SDL.h>
#include <imgui.h>
#include <imgui_impl_sdl3.h>
#include <imgui_internal.h>  // ClosePopupsExceptModals

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <set>
#include <string>
#include <utility>

#include "host/menu_kit/fonts.h"
#include "host/menu_kit/menu_pointer.h"

// ImGui calls this if it is misused. A menu that looks odd is better than a game that crashes.
void menu_complaint(const char* condition) {
    static std::set<std::string> told;
    if (told.insert(condition).second) std::fprintf(stderr, "ERROR: menu: not so: %s\n", condition);
}

namespace ivra {

namespace {

constexpr float letter_height = 15;  // at scale 1

Area clip_area(const ImVec4& clip, const ImVec2& scale, const WindowSize& window) {
    const auto pixel = [](float place, float factor, uint32_t end) {
        return static_cast<int32_t>(std::clamp(std::round(place * factor), 0.0f, static_cast<float>(end)));
    };
    const int32_t left = pixel(clip.x, scale.x, window.width), right = pixel(clip.z, scale.x, window.width);
    const int32_t top = pixel(clip.y, scale.y, window.height), bottom = pixel(clip.w, scale.y, window.height);
    return {left, top, right - left, bottom - top};
}

// ImGui calls this to free its memory. It also wants to free the fonts, but these belong to Ivra, so they are
// left alone. ImGui could make its own copies of the fonts instead, but some fonts are huge.
void release(void* memory, void*) {
    const auto is_font = [&](const FontFile& font) { return font.file.bytes().data() == memory; };
    if (memory != menu_font().data() && std::ranges::none_of(other_alphabets(), is_font)) std::free(memory);
}

ImGuiContext* make_context() {
    ImGui::SetAllocatorFunctions([](size_t bytes, void*) { return std::malloc(bytes); }, release);
    return ImGui::CreateContext();
}

std::pair<float, float> mouse_on_screen() {
    std::pair<float, float> place;
    SDL_GetGlobalMouseState(&place.first, &place.second);
    return place;
}

MenuPicture to_picture(const ImDrawData& drawn, size_t image_count) {
    const ImVec2 scale = drawn.FramebufferScale;
    MenuPicture picture;
    picture.window = {static_cast<uint32_t>(std::lround(drawn.DisplaySize.x * scale.x)),
                      static_cast<uint32_t>(std::lround(drawn.DisplaySize.y * scale.y))};
    picture.vertices.reserve(static_cast<size_t>(drawn.TotalVtxCount));
    picture.indices.reserve(static_cast<size_t>(drawn.TotalIdxCount));
    for (const ImDrawList* list : drawn.CmdLists) {
        const auto first_vertex = static_cast<uint32_t>(picture.vertices.size());
        for (const ImDrawVert& vertex : list->VtxBuffer)
            picture.vertices.push_back({.place = {vertex.pos.x * scale.x, vertex.pos.y * scale.y},
                                        .texel = {vertex.uv.x, vertex.uv.y},
                                        .colour = vertex.col});
        for (const ImDrawCmd& command : list->CmdBuffer) {
            const Area clip = clip_area(command.ClipRect, scale, picture.window);
            const uint64_t image = command.GetTexID() - 1;
            if (command.ElemCount == 0 || clip.width <= 0 || clip.height <= 0 || image >= image_count)
                continue;
            picture.draws.push_back({.image = static_cast<uint32_t>(image),
                                     .clip = clip,
                                     .first_index = static_cast<uint32_t>(picture.indices.size()),
                                     .index_count = command.ElemCount});
            const std::span indices(list->IdxBuffer.Data + command.IdxOffset, command.ElemCount);
            for (const uint32_t index : indices)
                picture.indices.push_back(first_vertex + command.VtxOffset + index);
        }
    }
    return picture;
}

}  // namespace

MenuSize menu_size(float window_width, float window_height) {
    const bool is_wide = window_width >= 1.5f * window_height;
    const float least_width = is_wide ? 960 : 640, least_height = is_wide ? 540 : 480;
    const auto fitted = [](float least, float window) {
        return std::min(std::max(least, 0.88f * window), window);
    };
    const float width = fitted(least_width, window_width), height = fitted(least_height, window_height);
    return {width, height, std::max(std::min(width / least_width, height / least_height), 1.0f)};
}

// --- Creating and destroying the kit

MenuKit::MenuKit(SDL_Window* window) : window_(window), context_(make_context()) {
    use();
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = io.LogFilename = nullptr;
    io.BackendFlags |= ImGuiBackendFlags_RendererHasTextures;
    io.ConfigErrorRecoveryEnableTooltip = io.ConfigErrorRecoveryEnableDebugLog = false;
    io.ConfigDebugHighlightIdConflicts = false;
    ImGui::GetPlatformIO().Renderer_TextureMaxWidth = ImGui::GetPlatformIO().Renderer_TextureMaxHeight = 4096;
    const MenuPointer pointer(window);  // its destructor undoes the back end's changes to SDL's hints
    ImGui_ImplSDL3_InitForOther(window);
    ImGui_ImplSDL3_SetGamepadMode(ImGui_ImplSDL3_GamepadMode_Manual);
    add_font(menu_font(), 0);
    for (const FontFile& font : other_alphabets()) add_font(font.file.bytes(), font.number);
}

MenuKit::~MenuKit() {
    use();
    for (ImTextureData* texture : ImGui::GetPlatformIO().Textures) {
        texture->SetTexID(ImTextureID_Invalid);
        texture->SetStatus(ImTextureStatus_Destroyed);
    }
    ImGui_ImplSDL3_Shutdown();
    ImGui::DestroyContext(context_);
}

void MenuKit::use() const {
    ImGui::SetCurrentContext(context_);
}

void MenuKit::add_font(std::span<const uint8_t> file, uint32_t number) {
    ImFontAtlas& fonts = *ImGui::GetIO().Fonts;
    ImFontConfig config;
    config.FontNo = number;
    config.MergeMode = !fonts.Fonts.empty();  // letters come from the first font that has them
    // ImGui measures a font by the height of its lines. Fonts with taller lines need a larger size, so that
    // the letters of all alphabets are equally large.
    const float size = letter_height * line_height(file, number) / line_height(menu_font(), 0);
    fonts.AddFontFromMemoryTTF(const_cast<uint8_t*>(file.data()), static_cast<int>(file.size()), size,
                               &config);
}

// --- A frame

// After a click, the menu keeps reacting to the pointer for this many frames, even if the player presses a
// key in the meantime. ImGui may need that long to process the click.
static constexpr int32_t frames_to_take = 3;

void MenuKit::handle_event(const SDL_Event& event) {
    use();
    const bool is_use = event.type >= SDL_EVENT_MOUSE_BUTTON_DOWN && event.type <= SDL_EVENT_MOUSE_WHEEL;
    if (is_use) {
        rests_at_.reset();
        frames_of_use_ = frames_to_take;
    }
    ImGui_ImplSDL3_ProcessEvent(&event);
}

void MenuKit::rest_pointer() {
    rests_at_ = mouse_on_screen();
}

// Compares the pointer's positions, because motion events also occur when the window moves under a resting
// pointer.
bool MenuKit::pointer_rests() {
    if (rests_at_ && *rests_at_ != mouse_on_screen()) rests_at_.reset();
    if (frames_of_use_ == 0) return rests_at_.has_value();
    --frames_of_use_;
    return false;
}

void MenuKit::fit_style(const MenuTheme& theme) {
    const ImGuiIO& io = ImGui::GetIO();
    const float scale = menu_size(io.DisplaySize.x, io.DisplaySize.y).scale;
    const float pixels = io.DisplayFramebufferScale.y > 0 ? io.DisplayFramebufferScale.y : 1;
    ImGuiStyle& style = ImGui::GetStyle();
    style.FontSizeBase = std::max(std::round(letter_height * scale * pixels), 1.0f) / pixels;
    style.WindowPadding = {10 * scale, 10 * scale};
    style.WindowBorderSize = style.ChildBorderSize = 0;
    style.WindowRounding = style.ScrollbarRounding = 0;
    style.ItemSpacing = {0, 0};
    style.ScrollbarSize = 8 * scale;
    style.MouseCursorScale = 1;

    const ThemeColours& colours = theme.colours;
    const std::pair<ImGuiCol, Colour> parts[] = {{ImGuiCol_Text, colours.text},
                                                 {ImGuiCol_TextDisabled, colours.dim_text},
                                                 {ImGuiCol_ScrollbarGrab, colours.outline},
                                                 {ImGuiCol_ScrollbarGrabHovered, colours.soft_text},
                                                 {ImGuiCol_ScrollbarGrabActive, colours.text},
                                                 {ImGuiCol_ChildBg, 0},
                                                 {ImGuiCol_ScrollbarBg, 0},
                                                 {ImGuiCol_NavCursor, 0}};
    for (const auto& [part, colour] : parts) style.Colors[part] = ImGui::ColorConvertU32ToFloat4(colour);
}

void MenuKit::steer_popup(const MenuSteps& steps) const {
    const auto press = [](ImGuiKey key, int times) {
        for (; times > 0; --times) {
            ImGui::GetIO().AddKeyEvent(key, true);
            ImGui::GetIO().AddKeyEvent(key, false);
        }
    };
    press(steps.down > 0 ? ImGuiKey_DownArrow : ImGuiKey_UpArrow, std::abs(steps.down));
    press(ImGuiKey_Enter, steps.press);
    press(ImGuiKey_Escape, steps.back);
}

WidgetContext MenuKit::begin_frame(const MenuFrame& frame) {
    use();
    focus_ = frame.focus;
    images_.clear();
    ImGuiIO& io = ImGui::GetIO();
    // ImGui's own navigation is only for lists, menus and dialogs. Everything else uses a MenuFocus.
    const bool steers_popup = has_popup();
    io.ConfigFlags = (steers_popup ? ImGuiConfigFlags_NavEnableKeyboard : ImGuiConfigFlags_None) |
                     (pointer_rests() ? ImGuiConfigFlags_NoMouse : ImGuiConfigFlags_None);
    if (steers_popup) steer_popup(frame.steps);
    if (frame.steps.down && takes_text()) ImGui::ClearActiveID();  // moving up or down leaves a text field
    if (focus_) focus_->begin_frame(steers_popup ? MenuSteps{} : frame.steps);

    if (frame.ignores_input) {
        int width = 0, height = 0, pixels_across = 0, pixels_down = 0;
        SDL_GetWindowSize(window_, &width, &height);
        SDL_GetWindowSizeInPixels(window_, &pixels_across, &pixels_down);
        const auto ratio = [](int pixels, int units) {
            return units > 0 ? static_cast<float>(pixels) / static_cast<float>(units) : 1.0f;
        };
        io.DisplaySize = {static_cast<float>(width), static_cast<float>(height)};
        io.DisplayFramebufferScale = {ratio(pixels_across, width), ratio(pixels_down, height)};
        io.DeltaTime = 1.0f / 60;
    } else {
        ImGui_ImplSDL3_NewFrame();
        // ImGui has computed the pointer's position from the window's position, which SDL may report wrongly
        // after full screen. SDL_GetMouseState() does not need the window's position.
        if (ImVec2 mouse; SDL_GetMouseFocus() == window_) {
            SDL_GetMouseState(&mouse.x, &mouse.y);
            io.AddMousePosEvent(mouse.x, mouse.y);
        }
    }
    fit_style(*frame.theme);
    ImGui::NewFrame();
    if (std::exchange(close_popups_, false)) ImGui::ClosePopupsExceptModals();
    return {frame.theme->colours, menu_size(io.DisplaySize.x, io.DisplaySize.y).scale, focus_, images_};
}

std::shared_ptr<const MenuPicture> MenuKit::end_frame() {
    use();
    ImGui::Render();
    if (focus_) focus_->end_frame();
    focus_ = nullptr;
    const ImDrawData& drawn = *ImGui::GetDrawData();
    take_letters(drawn);
    auto picture = std::make_shared<MenuPicture>(to_picture(drawn, images_.size()));
    picture->images = std::move(images_);
    images_.clear();
    return picture;
}

// ImGui keeps changing its textures, so each changed texture is copied. Texture IDs are the indices of the
// frame's images, plus 1.
void MenuKit::take_letters(const ImDrawData& drawn) {
    for (ImTextureData* texture : *drawn.Textures) {
        if (texture->Status == ImTextureStatus_WantDestroy) {
            letters_.erase(texture->UniqueID);
            texture->SetTexID(ImTextureID_Invalid);
            texture->SetStatus(ImTextureStatus_Destroyed);
        }
        if (texture->Status == ImTextureStatus_Destroyed) continue;
        std::shared_ptr<const MenuImage>& letters = letters_[texture->UniqueID];
        if (texture->Status != ImTextureStatus_OK) {
            const uint8_t* const pixels = static_cast<const uint8_t*>(texture->GetPixels());
            letters = std::make_shared<MenuImage>(MenuImage{{static_cast<uint32_t>(texture->Width),
                                                             static_cast<uint32_t>(texture->Height),
                                                             {pixels, pixels + texture->GetSizeInBytes()}}});
            texture->SetStatus(ImTextureStatus_OK);
        }
        images_.push_back(letters);
        texture->SetTexID(images_.size());
    }
}

// --- The menu's state

bool MenuKit::has_popup() const {
    use();
    return ImGui::IsPopupOpen("", ImGuiPopupFlags_AnyPopupId | ImGuiPopupFlags_AnyPopupLevel);
}

bool MenuKit::takes_text() const {
    use();
    return ImGui::GetIO().WantTextInput;
}

bool MenuKit::wants_mouse() const {
    use();
    return ImGui::GetIO().WantCaptureMouse;
}

void MenuKit::close_popups() {
    close_popups_ = true;
}

}  // namespace ivra
