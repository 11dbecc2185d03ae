// Loaded first by every Node program under Wine. It tells the set-up that there is a Python, which no registry has for
// Windows, and lets the host use this machine's browser.
import childProcess from "node:child_process";
import { syncBuiltinESMExports } from "node:module";
import { basename } from "node:path";
import { isMainThread } from "node:worker_threads";

const script = basename(process.argv[1] ?? "");
if (isMainThread && script === "run.mjs") {
  const { spawnSync } = childProcess;
  childProcess.spawnSync = (program, ...rest) =>
    program === "python.exe" ? { status: 0, stdout: "Python 3" } : spawnSync(program, ...rest);
  syncBuiltinESMExports();
}
if (isMainThread && script === "start.ts") {
  const { chromium } = await import("playwright-core");
  chromium.launchPersistentContext = async () => {
    const browser = await chromium.connectOverCDP(process.env.CORVANTA_TRIAL_BROWSER);
    return browser.contexts()[0];
  };
}
