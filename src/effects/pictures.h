#pragma once
#include "platform/image.h"

// The small pictures of which effects are made, painted in code when they are first asked for.
namespace pictures {
    std::shared_ptr<Texture> spot();        // soft and round
    std::shared_ptr<Texture> glow();        // the same for Material::ADD
    std::shared_ptr<Texture> puff();        // a ragged cloud
    std::shared_ptr<Texture> billow(), smoke();      // a ball of rolling fire: bright folds, dark creases
    std::shared_ptr<Texture> flash();       // a muzzle flash from ahead: a core with rays
    std::shared_ptr<Texture> tongue();      // the same from the side, leaving to the right
    std::shared_ptr<Texture> streak();      // of a bullet that flies to the right
    std::shared_ptr<Texture> ring();        // water running outwards
    std::shared_ptr<Texture> hole();        // in plaster and stone
    std::shared_ptr<Texture> dent();        // in metal: bare around the hole
    std::shared_ptr<Texture> crack();       // in glass
    std::shared_ptr<Texture> splinter();    // in wood
    std::shared_ptr<Texture> blood();
    std::shared_ptr<Texture> scorch();
    std::shared_ptr<Texture> burnt();       // metal after a fire: soot, rust and ash; repeats
}
