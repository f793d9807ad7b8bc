#include "CoreButl.h"
#include "CoreSkin.h"
#include "SkinSections.h"

namespace {

using CoreSkmd::CoreFelc;

// Returns −1 for a missing size, and also for a size below 1, as other code divides by the size.
short glyphSize(SkinElement font, const char* name)
{
    const short pixels = font.number16(name, -1);
    return pixels < 1 ? -1 : pixels;
}

CoreFelc readFont(SkinElement element)
{
    CoreFelc font;
    font.files[CoreFelc::font1] = element.text("FONT1", CoreButl::sCnull);
    font.files[CoreFelc::font2] = element.text("FONT2", CoreButl::sCnull);
    font.files[CoreFelc::negative] = element.text("FONTNEG", CoreButl::sCnull);
    font.width = glyphSize(element, "FONTWIDTH");
    font.height = glyphSize(element, "FONTHEIGHT");
    return font;
}

}

void readFonts(SkinElement skin, CoreSkel& panel)
{
    const auto elements = skin["FONTS"].all("ELEMENT");
    const unsigned count = std::max<unsigned>(1, elements.size());
    panel.fontNames.init_(count);
    panel.model->fonts.init_(count);

    for (unsigned i = 0; i < elements.size(); ++i) {
        panel.fontNames[i] = elements[i].text("FONTNAME", CoreButl::sCnull);
        panel.model->fonts[i] = readFont(elements[i]);
    }
    if (elements.empty()) {
        panel.fontNames[0] = CoreSkin::sCdefaultfontname;
        panel.model->fonts[0] = readFont(nullptr);
    }
}
