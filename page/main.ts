// The page's one module that acts on loading; every other only exports.
import { installTooltips } from "./controls/tooltips.ts";
import { startChrome } from "./shell/chrome/glue.ts";
import { startShell } from "./shell/glue.ts";
import { startSidebar } from "./shell/sidebar/glue.ts";
import { directStart } from "./shell/start/direct-start.ts";
import { loadBootstrap } from "./shell/start/start.ts";

startShell();
startChrome();
startSidebar();
installTooltips();
await loadBootstrap(directStart);
