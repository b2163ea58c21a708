/*
 * Turns the scenes that the board hands over into finished pictures. take() queues them, and
 * draw() works through the queue: textures first, then the display list, and at the end the
 * picture that is due is composed with the layers. The lists go round the ring lists_, where
 * newest_ marks the one whose fragment count is still to be checked. Until then it may have to be
 * redrawn, so a change of size, a saved state and release() settle it first. prepare() must run
 * before draw(), because card_ is empty until then.
 */
#include "host/render/hikaru/picture.h"

#include <cstdio>
#include <utility>

#include "host/render/hikaru/scene/draw_trace.h"
#include "machine/hikaru/gpu/fingerprint.h"

namespace ivra::hikaru {

namespace {

constexpr uint32_t no_picture = 0xFFFFFFFF;  // saved states store this number if next_shown_ is empty

void trace_sizes(const DisplayList& list) {
    const auto size = [](const char* name, const auto& table) {
        draw_trace_line("  %s: %u", name, static_cast<uint32_t>(table.size()));
    };
    draw_trace_line(" ==== RENDER STATE STATISTICS ==== ");
    size("vp  ", list.viewports);
    size("mv  ", list.modelviews);
    size("mat ", list.materials);
    size("tex ", list.texheads);
    size("ls  ", list.lightsets);
}

}  // namespace

Picture::Card::Card(Drawing& drawing, bool with_times)
    : times(drawing, with_times),
      scenes(drawing, times),
      textures(drawing),
      pictures(drawing),
      layers(drawing),
      composer(drawing) {}

Picture::Picture(PictureOptions options)
    : options_(std::move(options)), shown_scene_(std::make_shared<Scene>()) {
    for (uint32_t i = 0; i < lists_.size(); ++i) lists_[i].number = i;
}

void Picture::take(std::shared_ptr<const BoardScene> scene) {
    taken_.push_back(std::static_pointer_cast<const Scene>(std::move(scene)));
    const Scene& newest = *taken_.back();
    if (options_.is_held) switches_ = keys_.read(options_.is_held);
    // A chosen frame overrides the general option: with trace_frame 120, tracing is on just while
    // scene 120 is the newest one taken, whatever `trace` says.
    switches_.scene.trace = options_.trace_frame ? options_.trace_frame == newest.frame : options_.trace;

    if (options_.fingerprints) std::fputs(framebuffer_line(newest).c_str(), stdout);
    const bool each_mesh = options_.fingerprint_meshes == newest.frame;
    // This asks whether a frame was chosen at all, so frame 0 counts, too. The list's lines are
    // then printed for each scene, but single meshes are asked for only in the chosen frame.
    if (options_.fingerprints || options_.fingerprint_meshes)
        std::fputs(display_list_lines(newest, each_mesh).c_str(), stderr);
}

std::string Picture::note() const {
    if (!options_.is_held) return {};
    return (is_traced() ? "1|" : "0|") + keys_.values();
}

void Picture::prepare(Drawing& drawing, const Progress& progress) {
    card_.emplace(drawing, options_.times);
    card_->scenes.prepare_programs(options_.programs, progress);
}

void Picture::release(Drawing&) {
    // The newest list must be settled while the card still exists. This also leaves newest_ null,
    // so nothing of the old card is redrawn on a new one.
    finish_newest();
    card_.reset();
}

// --- Frames

PictureInfo Picture::draw(Drawing&, const PictureSettings& settings) {
    card_->times.begin_frame();
    apply(settings);
    for (const auto& scene : std::exchange(taken_, {})) {
        // A loaded scene only supplies its texels, and the layers for compose(). Its list isn't
        // drawn, and the ring doesn't advance.
        if (scene->is_loaded)
            card_->textures.take(scene->texels);
        else
            next_frame(*scene);
        shown_scene_ = scene;
    }
    const PictureInfo finished = compose(*shown_scene_);
    if (switches_.scene.trace && shown_scene_->list) trace_sizes(*shown_scene_->list);
    card_->times.mark(Stage::ToWindow);
    return finished;
}

void Picture::apply(const PictureSettings& settings) {
    if (const SceneSize size = {settings.scale, settings.widen}; size != card_->scenes.size()) {
        // The redraw must happen at the old size, since the stored draws have their scissors and
        // blocks computed for it.
        finish_newest();
        card_->scenes.set_size(size);
        card_->pictures.set_size(size);
    }
    card_->scenes.set_upscale_mode(settings.upscale_mode);
    card_->scenes.set_switches(switches_.scene);
    card_->textures.set_anisotropy(settings.anisotropy);
    card_->textures.set_mip_levels(switches_.mip_levels);
    card_->textures.set_trace(switches_.scene.trace);
}

void Picture::next_frame(const Scene& scene) {
    if (switches_.scene.trace) {
        const auto& clear = scene.clear_colour;
        draw_trace_line("frame %u clear=%02X%02X%02X%02X 181=%08X 781=%08X", scene.frame, clear[0], clear[1],
                        clear[2], clear[3], scene.fb_blending, scene.fb_combiner);
    }
    card_->textures.take(scene.texels);

    DrawnList* before = std::exchange(newest_, nullptr);
    // The previous list may be drawn again below, if some of its fragments didn't fit. It must then be mixed
    // with the same kept picture as before. If keep() is about to overwrite that picture, finish the list
    // first.
    if (before && before->rule.merge_from == before->rule.keep_into) finish(*std::exchange(before, nullptr));
    // The new list may mix in the kept picture that this replaces, so it comes before draw_list().
    if (before) keep(*before);

    // This comes before draw_list(), which sets next_shown_ anew. If lists 4 and 5 are drawn in
    // frames 10 and 11, frame 11 sets next_shown_ to list 4's picture, and frame 12 shows it.
    if (next_shown_) shown_ = *std::exchange(next_shown_, {});
    if (scene.list) draw_list(scene);

    // By now the card has had time to count the previous list's fragments.
    card_->times.mark(Stage::PreviousList);
    if (before && card_->scenes.lacks_fragments(before->scene)) {
        draw_again(*before);
        keep(*before);
        // keep() has just corrected a kept picture. The newest list's picture may contain the old version, so
        // draw the newest list again, too.
        if (newest_) draw_again(*newest_);
    }
    // Not earlier: the draws of the previous list may still use textures that this frame's texels
    // have replaced.
    card_->textures.delete_dropped();
    // compose() is about to read this picture, so its check can't wait for the next frame.
    if (newest_ && newest_->number == shown_) finish_newest();
}

// --- Display lists

void Picture::draw_list(const Scene& scene) {
    newest_ = &lists_[lists_drawn_ % lists_.size()];
    newest_->rule = keep_rule(scene);
    if (options_.small_fragment_lists) card_->scenes.size_fragment_lists(1);
    static const auto nothing = std::make_shared<const DisplayList>();
    // With lists switched off, an empty list is drawn instead, so that the ring and the kept
    // pictures advance as usual.
    card_->scenes.draw(newest_->scene, switches_.lists ? scene.list : nothing, card_->textures,
                       scene_picture(*newest_));
    mix(*newest_);
    if (lists_drawn_ > 0) next_shown_ = (lists_drawn_ - 1) % lists_.size();
    ++lists_drawn_;
}

void Picture::draw_again(DrawnList& drawn) {
    card_->scenes.draw_again(drawn.scene, scene_picture(drawn));
    mix(drawn);
}

// With a merge, the scene goes into the shared unmixed picture, and mix() makes the list's own
// picture from it. Each draw must therefore be followed by mix() before another list is drawn.
HostTexture Picture::scene_picture(const DrawnList& drawn) {
    return drawn.rule.merge_from ? card_->pictures.unmixed() : card_->pictures.list(drawn.number);
}

void Picture::mix(const DrawnList& drawn) {
    card_->times.mark(Stage::ListPicture);
    if (drawn.rule.merge_from)
        card_->pictures.merge(drawn.number, *drawn.rule.merge_from, drawn.rule.merge_mode);
}

void Picture::keep(const DrawnList& drawn) {
    card_->times.mark(Stage::PreviousList);
    card_->pictures.keep(drawn.number, drawn.rule.keep_into);
}

void Picture::finish(DrawnList& drawn) {
    // The redraw comes first, so that the kept picture gets the complete result.
    if (card_->scenes.lacks_fragments(drawn.scene)) draw_again(drawn);
    keep(drawn);
}

void Picture::finish_newest() {
    if (newest_) finish(*std::exchange(newest_, nullptr));
}

// --- The finished picture

PictureInfo Picture::compose(const Scene& scene) {
    card_->times.mark(Stage::Layers);
    LayersShown shown{};
    for (uint32_t i = 0; i < shown.size(); ++i) {
        shown[i] = scene.layer_words[i] && switches_.layers[i];
        if (!shown[i]) continue;
        const Layer& layer = scene.layers[i];
        if (switches_.scene.trace)
            draw_trace_line("uploading LAYER ena=%u keyed=%u above=%u (%u,%u) (%u,%u) fmt=%u", layer.enabled,
                            layer.keyed, layer.above, layer.x0, layer.y0, layer.x1, layer.y1, layer.format);
        card_->layers.upload(i, layer, scene.layer_words[i]);
    }

    card_->times.mark(Stage::Composed);
    const Composition composition = composition_of(scene, shown, card_->scenes.size());
    return card_->composer.compose(composition, card_->pictures.list(shown_), card_->layers);
}

// --- States

std::unique_ptr<ScreenPictures> Picture::pictures(Drawing&) {
    finish_newest();
    auto saved = std::make_unique<SavedPictures>();
    card_->pictures.save(*saved);
    // The last counter is the number of scenes that are ready. It is 0 because every scene has been drawn.
    saved->counters = {lists_drawn_, shown_, next_shown_.value_or(no_picture), 0};
    return saved;
}

void Picture::restore(Drawing&, const PictureSettings& settings, const ScreenPictures* pictures) {
    // The pending list belongs to the state being left. With newest_ null, apply() doesn't redraw
    // it.
    newest_ = nullptr;
    apply(settings);  // first, because a new size may blacken the pictures
    for (uint32_t bank = 0; bank < 2; ++bank) card_->textures.drop_bank(bank);
    if (!pictures) return;
    const auto& saved = dynamic_cast<const SavedPictures&>(*pictures);
    card_->pictures.load(saved);
    const auto [drawn, shown, next_shown, ready] = saved.counters;
    lists_drawn_ = drawn;
    // The modulo keeps a stored number within the ring. The next number is dropped instead if it
    // is out of range, which also covers no_picture.
    shown_ = shown % lists_.size();
    next_shown_.reset();
    if (next_shown < lists_.size()) next_shown_ = next_shown;
}

}  // namespace ivra::hikaru
