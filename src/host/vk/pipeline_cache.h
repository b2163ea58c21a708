// Saves the driver's compiled pipelines for the next start of Ivra. Each card and each version of Ivra's
// shaders has its own file, "vulkan-VENDOR-CARD-SHADERS.bin".
#pragma once

#include <string>
#include <vector>

#include "host/vk/context.h"

namespace ivra::vk {

class PipelineCache {
public:
    explicit PipelineCache(const Context& context);
    ~PipelineCache();  // saves the pipelines if any are new
    PipelineCache(const PipelineCache&) = delete;
    PipelineCache& operator=(const PipelineCache&) = delete;

    void set_folder(const std::string& folder);  // an empty folder turns saving off
    VkPipelineCache get() const { return cache_.get(); }

private:
    Owner<VkPipelineCache> make(const std::vector<uint8_t>& data) const;
    void take_file();
    void delete_older_files() const;
    bool is_of_card(const std::vector<uint8_t>& data) const;
    std::vector<uint8_t> data() const;

    const Context& context_;
    Owner<VkPipelineCache> cache_;
    std::string folder_, prefix_, name_;
    std::vector<uint8_t> written_;  // the contents of the file
};

}  // namespace ivra::vk
