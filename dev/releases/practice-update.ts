/*
 * Serves an invented release from loopback, points this process's environment at it, and returns a
 * copy of the desktop whose installer only logs and quits.
 */
import { randomBytes } from "node:crypto";
import type { DesktopRuntime } from "../../desktop/desktop-runtime.ts";
import { createStandInInstaller } from "./stand-in-installer.ts";
import { startStandInReleases } from "./stand-in-releases.ts";

/** Offers a checkout a release to try the update with. Restarting into it only quits. */
export async function withPracticeUpdate(desktop: DesktopRuntime): Promise<DesktopRuntime> {
  // The 4 MiB below leave in 64 pieces of 64 KiB, so 40 ms before each stretches the download to
  // about 2.5 seconds.
  const releases = await startStandInReleases({ pauseMs: 40 });
  const releaseNotes = "这是一次演练，不会安装任何内容。\nA rehearsal: nothing is installed.";
  releases.publish({ version: "99.0.0", internalVersion: 9900, releaseNotes, bytes: randomBytes(4 * 1024 * 1024) });
  Object.assign(process.env, releases.env);
  const installer = createStandInInstaller((file) => {
    console.log(`A packaged application would now install ${file}`);
    desktop.application.quit();
  });
  return { ...desktop, installer };
}
