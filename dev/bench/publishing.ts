// Measures what the host adds to wrangler's work, checking a large site and placing it apart, against `cp`.
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { copySite } from "../../host/features/publishing/pages/site-files.ts";
import { siteOfFolder } from "../../host/features/publishing/site/page-site.ts";
import { milliseconds, watchEventLoop } from "./measure.ts";

/**
 * Spread over 40 folders by the remainder, so each gets 50: file 83 becomes 3/83.js. At 10,000
 * bytes apiece they come to 20 MB.
 */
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
    // Finding the site's files and copying them are timed together, as one piece of work. The copy
    // goes to a folder apart from the one that `cp` fills below.
    async function measure(what: string): Promise<string> {
      const { took, stall } = await watchEventLoop(async () =>
        copySite(await siteOfFolder(site), findFile, join(root, "site-copy")),
      );
      return `${what}: ${milliseconds(took)}, longest stall ${milliseconds(stall)}`;
    }
    writeFileSync(join(site, "index.html"), "");
    const checking = await measure(`checking and placing a site of ${files} files`);
    // The target doesn't exist yet, so `cp` makes it the copy itself instead of placing the site
    // inside it. The call blocks this process until it ends, which is why its time is reported but
    // not its stall.
    const floor = await watchEventLoop(async () => execFileSync("cp", ["-R", site, join(root, "copy")]));
    return [checking, `cp of the same folder: ${milliseconds(floor.took)}`];
  } finally {
    // Retries a few times, because removing a large tree can fail for a moment while something
    // still holds a file in it.
    rmSync(root, { recursive: true, force: true, maxRetries: 5 });
  }
}
