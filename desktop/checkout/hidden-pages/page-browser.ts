// Each hidden page has a browser of its own. It shares nothing with the workbench, and ending it always works.
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { findBrowser } from "../browser.ts";
import { prepareBrowserProfile } from "../browser-profile.ts";
import { DevtoolsPipe } from "./devtools-pipe.ts";

export interface PageBrowser {
  readonly pipe: DevtoolsPipe;
  /** Resolves when the process has ended, for whatever reason, and its files are gone. */
  readonly ended: Promise<void>;
  kill(): void;
}

const switches = [
  "--remote-debugging-pipe",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-extensions",
  "--disable-breakpad",
  "--disable-dev-shm-usage",
  "--disable-features=Translate,MediaRouter,HttpsUpgrades",
  "--password-store=basic",
  "--use-mock-keychain",
  "--test-type",
  "--force-color-profile=srgb",
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  "--deny-permission-prompts",
  "--disable-print-preview",
  "--js-flags=--max-old-space-size=1024",
  // Nothing goes round the proxy: neither loopback, nor UDP, nor a name's lookup.
  "--proxy-bypass-list=<-loopback>",
  "--disable-quic",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1",
  // Only root has to do without the sandbox.
  ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
];

const running = new Set<() => void>();
process.once("exit", () => {
  for (const endNow of running) endNow();
});

export function startPageBrowser(moreSwitches: readonly string[]): PageBrowser {
  const program = findBrowser();
  const profile = mkdtempSync(join(tmpdir(), "corvanta-page-"));
  prepareBrowserProfile(profile);
  const hasGroup = process.platform !== "win32";
  const child = spawn(program, [`--user-data-dir=${profile}`, ...switches, ...moreSwitches], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    detached: hasGroup,
    // A killed browser leaves its temporary files behind.
    env: { ...process.env, TMPDIR: profile },
  });

  function kill(): void {
    if (child.pid === undefined || !running.has(endNow)) return;
    try {
      process.kill(hasGroup ? -child.pid : child.pid, "SIGKILL");
    } catch {
      // It has ended by itself.
    }
  }
  const removal = { recursive: true, force: true, maxRetries: 5 };
  function endNow(): void {
    kill();
    rmSync(profile, removal);
  }
  running.add(endNow);

  const ended = new Promise((resolve) => child.once("exit", resolve).on("error", resolve)).then(async () => {
    kill();
    running.delete(endNow);
    await rm(profile, removal).catch((error) => console.error("A hidden page's files were not removed:", error));
  });
  return { pipe: new DevtoolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable), ended, kill };
}
