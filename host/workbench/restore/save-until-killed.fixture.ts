// Run as a process of its own: counts up, and tells each number once it is saved.
import { writeSync } from "node:fs";
import { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const host = new CorvantaBackendHost(process.argv[2]!);
// Large enough that most of the time goes into writing.
host.createSessionDraft().summary = "word ".repeat(500_000);
for (let count = 1; ; count++) {
  host.defaultAccountWorkspacePath = `/${count}`;
  if (count % 2 === 0) host.persist();
  else await host.persistAsync();
  writeSync(1, `${count}\n`);
}
