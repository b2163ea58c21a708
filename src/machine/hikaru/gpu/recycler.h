// Reuses large objects that are often made, handed over and released. When the last owner of an object
// releases it, on any thread, the Recycler keeps the object, and a later take() returns it.
#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

namespace ivra::hikaru {

template <class T>
class Recycler {
public:
    // Returns a released object with its old content, or a new object.
    std::shared_ptr<T> take() {
        std::unique_ptr<T> thing = shelf_->take();
        if (!thing) thing = std::make_unique<T>();
        return {thing.release(), [shelf = shelf_](T* done) { shelf->put(std::unique_ptr<T>(done)); }};
    }

private:
    class Shelf {
    public:
        std::unique_ptr<T> take() {
            const std::lock_guard hold(lock_);
            if (things_.empty()) return nullptr;
            std::unique_ptr<T> thing = std::move(things_.back());
            things_.pop_back();
            return thing;
        }
        void put(std::unique_ptr<T> thing) {
            const std::lock_guard hold(lock_);
            things_.push_back(std::move(thing));
        }

    private:
        std::mutex lock_;
        std::vector<std::unique_ptr<T>> things_;
    };

    std::shared_ptr<Shelf> shelf_ = std::make_shared<Shelf>();
};

}  // namespace ivra::hikaru
