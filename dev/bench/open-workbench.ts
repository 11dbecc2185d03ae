// Run as a process of its own, as a start is one: prints how long it took to open a workbench, or only to read its files.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";

const [what, folder = ""] = process.argv.slice(2);
const start = performance.now();
if (what === "open") new CorvantaBackendHost(folder);
else {
  JSON.parse(readFileSync(join(folder, "workbench-state.json")).toString());
  const logs = join(folder, "session-events");
  for (const name of readdirSync(logs)) readFileSync(join(logs, name));
}
console.log(performance.now() - start);
process.exit();
