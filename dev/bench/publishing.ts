// Measures what the host adds to wrangler's work, checking a large site and copying it without its secret, against `cp`.
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { withSiteFolder } from "../../host/features/publishing/pages/site-files.ts";
import { milliseconds, watchEventLoop } from "./measure.ts";

const files = 2_000;

export async function benchPublishing(): Promise<string[]> {
  const root = realpathSync(mkdtempSync(join(tmpdir(), "corvanta-bench-")));
  const site = join(root, "site");
  try {
    for (let number = 0; number < files; number++) {
      mkdirSync(join(site, `${number % 40}`), { recursive: true });
      writeFileSync(join(site, `${number % 40}`, `${number}.js`), "x".repeat(10_000));
    }
    const host = new CorvantaBackendHost(join(root, "state"), undefined, { backgroundAutomationEnabled: false });
    const findFile = (folder: string, path: string) => host.findProjectFile(folder, path, Infinity).realPath;
    async function measure(what: string): Promise<string> {
      const { took, stall } = await watchEventLoop(() => withSiteFolder(site, findFile, async () => {}));
      return `${what}: ${milliseconds(took)}, longest stall ${milliseconds(stall)}`;
    }
    const checking = await measure(`checking a site of ${files} files`);
    writeFileSync(join(site, ".env"), "KEY=1");
    const copying = await measure("the same with a copy that leaves a file out");
    const floor = await watchEventLoop(async () => execFileSync("cp", ["-R", site, join(root, "copy")]));
    return [checking, copying, `cp of the same folder: ${milliseconds(floor.took)}`];
  } finally {
    rmSync(root, { recursive: true, force: true, maxRetries: 5 });
  }
}
