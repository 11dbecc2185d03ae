// The page's one module that acts on loading; every other only exports.

import { startAccessControls } from "./approvals/access/glue.ts";
import { startTaskAttention } from "./approvals/attention/glue.ts";
import { startApprovals } from "./approvals/glue.ts";
import { startCapabilities } from "./capabilities/glue.ts";
import { startTour } from "./capabilities/tour/glue.ts";
import { startComposer } from "./composer/glue.ts";
import { startThreadStarter } from "./composer/starter/glue.ts";
import { watchAttendance } from "./controls/attendance.ts";
import { followInput } from "./controls/floating/dialog-moment.ts";
import { holdSecondClicks } from "./controls/floating/double-click.ts";
import { installTooltips } from "./controls/floating/tooltips.ts";
import { startConversation } from "./conversation/glue.ts";
import { startFeatures } from "./features/glue.ts";
import { startSettings } from "./settings/glue.ts";
import { startLogin } from "./settings/login/glue.ts";
import { startModelMenu } from "./settings/model-menu/glue.ts";
import { startChrome } from "./shell/chrome/glue.ts";
import { startAgentOffice } from "./shell/chrome/rail/office/agent-office.ts";
import { startShell } from "./shell/glue.ts";
import { startInspector } from "./shell/inspector/glue.ts";
import { startSidebar } from "./shell/sidebar/glue.ts";
import { loadBootstrap } from "./shell/start/start.ts";
import { startTurns } from "./shell/turns/glue.ts";

// The calls run one after another while the module is evaluated, and none is awaited. An exception
// in one would keep those after it, and the loading of the bootstrap data, from running at all.
// What a start does asynchronously may still be under way when the next one begins.
startShell();
startChrome();
startSidebar();
startConversation();
startAgentOffice();
startTurns();
startComposer();
startThreadStarter();
startModelMenu();
startApprovals();
startTaskAttention();
startInspector();
startCapabilities();
startTour();
startFeatures();
startAccessControls();
startSettings();
// From here on come helpers for the page as a whole instead of single areas.
installTooltips();
followInput();
holdSecondClicks();
// The last call before the bootstrap is requested, so the starts above have returned by then. The
// login is started as that request's argument, and therefore just before it.
watchAttendance();
// Not awaited: whatever is loaded at its first use imports this bundle, and would wait for the whole start.
void loadBootstrap(startLogin());
