#include "CorePrcs.h"
#include "Files.h"

namespace {

// Returns the child whose name is `name` followed by `number`, such as ROW2; null if it is missing or empty.
const CoreNode* numbered(const CoreNode& parent, const char* name, int number)
{
    const CoreAnsx key = CoreAnsx(name) + CoreAnsx(number);
    return parent.exslc(key) ? parent.getcd(key) : nullptr;
}

}

void CorePrcs::openRouting(const CoreAnsx& name)
{
    setup.routingRomName = name;
    routing.position = loadr(setup.routingSubPath + name);
    routing.present = routing.position != RoutingState::noDocument;
}

void CorePrcs::chooseRouting(const CoreAnsx& name)
{
    if (!pathBelow("", name))
        return;
    std::lock_guard hold(settingsLock);    // a Pause isn't needed, and would make blocks wait
    setup.routingRomName = name;
    routing.position = loadr(setup.routingSubPath + name);
}

short CorePrcs::loadr(const CoreAnsx& path)
{
    CoreSptr<CoreFsys> files = services.files;
    if (!files)
        files = std::make_shared<CoreFsys>(services.pool, setup.dataPath);
    bool found = false;
    const CoreAnsx text = files->getas(path, found);
    if (!found)
        return RoutingState::noDocument;

    CoreXml_ document;
    const CoreNode* root = document.getfc(text);
    const CoreNode* graph = root ? root->getcd("ROUTING") : nullptr;
    if (!graph)
        return RoutingState::noCell;
    setup.routing.initr();

    // Rows and columns are numbered from 0. `position` doesn't count missing and empty cells.
    short position = 0;
    for (size_t row = 0; row < graph->getcn().size(); ++row) {
        const CoreNode* cells = numbered(*graph, "ROW", static_cast<int>(row));
        for (size_t column = 0; cells && column < cells->getcn().size(); ++column) {
            const CoreNode* cell = numbered(*cells, "COL", static_cast<int>(column));
            if (!cell)
                continue;
            if (CoreNode::gtnli(cell, "SETUP", -1) == chain) {
                setup.row = static_cast<short>(row);
                setup.routing.loarn(*cell);
                return position;
            }
            ++position;
        }
    }
    return RoutingState::noCell;
}
