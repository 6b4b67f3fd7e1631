#pragma once
#include <functional>

namespace scene {
    void on_end(std::function<void()> call);     // whenever a scene has gone, before the next is built
}

// For static lists of what is made when first needed and then shared: they are emptied with the scene that needed it.
//
//   static OfScene<std::map<std::string, std::shared_ptr<Mesh>>> known;
template <class Kept> struct OfScene : Kept {
    OfScene() {
        scene::on_end([this] { static_cast<Kept&>(*this) = Kept(); });
    }
};
