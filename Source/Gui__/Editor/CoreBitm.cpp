#include "CoreBitm.h"

#include "CoreSkmo.h"

namespace {

std::shared_ptr<const Picture> load(CoreFsys& files, const CoreAnsx& name)
{
    const CoreSptr<CoreVfle> file = files.open_(name);
    if (!file)
        return nullptr;
    const std::string bytes = file->rest();
    return Picture::decode(bytes.data(), bytes.size());
}

}

CBitmap* CoreBitm::stabm(CoreFsys& files, const CoreAnsx& name, int number, CoreFsys* replacements)
{
    const bool given = isGiven(name) && files.exstf(name);    // the second reads the folder for every miss
    auto& bitmap = given ? pictures[{files.getdt().UpperCase(), name.UpperCase(), 0}]
                         : pictures[{CoreAnsx(), CoreAnsx(), number}];
    if (!bitmap && given) {
        std::shared_ptr<const Picture> picture;
        if (replacements && replacements->getit(name) >= 0)
            picture = load(*replacements, name);
        bitmap = std::make_unique<CBitmap>();
        bitmap->setPlatformBitmap(picture ? picture : load(files, name));
    } else if (!bitmap)
        bitmap = std::make_unique<CBitmap>(number);
    return bitmap.get();
}
