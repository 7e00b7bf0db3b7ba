#include "brimlet/base/commands.h"
#include "platform/core/include/Services.h"

// The parts of a document's string are those of CDocTemplate::Text.
static constexpr StringRow kStrings[] = {
    {IDR_IN_PLACE, "Hollet"},
    {IDR_MAINFRAME, "Hollet"},
    {IDR_TEMPLATE_FILE, "\n\n\nHollet Template Files (*.hqt)\n.hqt"},
    {IDR_HEADLINE_LIST,
     "Hollet Filter\nHollet Filter\nHollet Filter\nHollet Filter Files (*.hqf)\n.hqf\nHollet.GlimberFilter\nHollet Filter"},
    {IDR_PREVIEW,
     "Hollet Preview\nHollet Preview\nHollet Preview\nHollet Preview Files (*.hqp)\n.hqp\nHollet.GlimberPreview\nHollet Preview"},
};
static const StringTable s_strings(kStrings);
