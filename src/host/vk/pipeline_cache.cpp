/*
 * Keeps a Vulkan pipeline cache and carries its contents from one run to the next in a file.
 * set_folder names the file and merges it into the live cache through take_file. The destructor
 * merges once more and writes only if the result differs from written_, the file contents last
 * taken in. Pipelines can be made without a folder; they are just not saved.
 */
#include "host/vk/pipeline_cache.h"

#include <cstring>
#include <filesystem>

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "host/shaders/shader_texts.h"

namespace ivra::vk {

PipelineCache::PipelineCache(const Context& context) : context_(context), cache_(make({})) {}

PipelineCache::~PipelineCache() {
    if (name_.empty() || data() == written_) return;
    take_file();  // another running Ivra may have changed the file since the start
    if (const std::vector<uint8_t> all = data(); !all.empty() && all != written_)
        if (write_file_replacing(path_join(folder_, name_), all)) delete_older_files();
}

// Without data a failure goes to Context::check. With data from a file it only gives an empty
// owner, so that a file the driver refuses can be ignored.
Owner<VkPipelineCache> PipelineCache::make(const std::vector<uint8_t>& data) const {
    const Functions& vk = context_.vk;
    const VkPipelineCacheCreateInfo info = {.sType = VK_STRUCTURE_TYPE_PIPELINE_CACHE_CREATE_INFO,
                                            .initialDataSize = data.size(),
                                            .pInitialData = data.data()};
    VkPipelineCache made{};
    const VkResult result = vk.vkCreatePipelineCache(context_.device, &info, nullptr, &made);
    if (data.empty()) Context::check(result, "a pipeline cache");
    return result == VK_SUCCESS ? Owner<VkPipelineCache>(context_.device, made, vk.vkDestroyPipelineCache)
                                : Owner<VkPipelineCache>();
}

void PipelineCache::set_folder(const std::string& folder) {
    folder_ = folder;
    name_.clear();
    if (folder.empty()) return;
    const VkPhysicalDeviceProperties& card = context_.card.properties;
    prefix_ = format_text("vulkan-%08x-%08x-", card.vendorID, card.deviceID);
    name_ = prefix_ + std::string(shaders_digest()) + ".bin";
    take_file();
}

// The header is copied out because the bytes need not be aligned for its type. The UUID must match
// too, since it can differ between drivers for the same card.
bool PipelineCache::is_of_card(const std::vector<uint8_t>& data) const {
    const VkPhysicalDeviceProperties& card = context_.card.properties;
    VkPipelineCacheHeaderVersionOne header;
    if (data.size() < sizeof header) return false;
    std::memcpy(&header, data.data(), sizeof header);
    return header.headerSize >= sizeof header &&
           header.headerVersion == VK_PIPELINE_CACHE_HEADER_VERSION_ONE && header.vendorID == card.vendorID &&
           header.deviceID == card.deviceID &&
           std::memcmp(header.pipelineCacheUUID, card.pipelineCacheUUID, sizeof header.pipelineCacheUUID) ==
               0;
}

void PipelineCache::take_file() {
    std::optional<std::vector<uint8_t>> file = read_file(path_join(folder_, name_));
    if (!file || *file == written_ || !is_of_card(*file)) return;
    Owner<VkPipelineCache> read = make(*file);
    if (!read) return;
    // The live cache is merged into the one read, which then replaces it. A failed merge leaves
    // both cache_ and written_ as they were. The handle changes here, so callers must ask get()
    // each time.
    const VkPipelineCache live = cache_.get();
    if (context_.vk.vkMergePipelineCaches(context_.device, read.get(), 1, &live)) return;
    cache_ = std::move(read);
    written_ = std::move(*file);
}

std::vector<uint8_t> PipelineCache::data() const {
    size_t size = 0;
    context_.vk.vkGetPipelineCacheData(context_.device, cache_.get(), &size, nullptr);
    std::vector<uint8_t> data(size);
    // Any result but success, even VK_INCOMPLETE, gives empty data, which the destructor does not
    // write.
    if (size && context_.vk.vkGetPipelineCacheData(context_.device, cache_.get(), &size, data.data()))
        size = 0;
    data.resize(size);
    return data;
}

void PipelineCache::delete_older_files() const {
    std::error_code ignored;
    for (const auto& file : std::filesystem::directory_iterator(folder_, ignored)) {
        const std::string name = file.path().filename();
        if (name.starts_with(prefix_) && name.ends_with(".bin") && name != name_)
            std::filesystem::remove(file.path(), ignored);
    }
}

}  // namespace ivra::vk
