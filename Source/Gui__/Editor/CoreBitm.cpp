#include "CoreBitm.h"

#include "CoreSkmo.h"

bool CoreBitm::has(CoreFsys& files, const CoreAnsx& name, double density)
{
    const CoreAnsx file = Picture::fileOf(name.str(), density);
    const auto isItem = [&](const CoreAnsx& each) { return files.getit(each) >= 0; };
    return isItem(name) == isItem(file) && files.exstf(file);
}

std::shared_ptr<const Picture> CoreBitm::load(CoreFsys& files, const CoreAnsx& name) const
{
    const double found = has(files, name, density) ? density : 1;
    const CoreSptr<CoreVfle> file = files.open_(Picture::fileOf(name.str(), found));
    if (!file)
        return nullptr;
    const std::string bytes = file->rest();
    return Picture::decode(bytes.data(), bytes.size(), found);
}

CBitmap* CoreBitm::stabm(CoreFsys& files, const CoreAnsx& name, int number, CoreFsys* replacements)
{
    const bool given = isGiven(name) && files.exstf(name);    // isGiven comes first, to avoid a slow search
    auto& bitmap = given ? pictures[{files.getdt().UpperCase(), name.UpperCase(), 0}]
                         : pictures[{CoreAnsx(), CoreAnsx(), number}];
    if (!bitmap && given) {
        std::shared_ptr<const Picture> picture;
        if (replacements && replacements->getit(name) >= 0)
            picture = load(*replacements, name);
        bitmap = std::make_unique<CBitmap>();
        bitmap->setPlatformBitmap(picture ? picture : load(files, name));
    } else if (!bitmap)
        bitmap = std::make_unique<CBitmap>(number, density);
    return bitmap.get();
}
