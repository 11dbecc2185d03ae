import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { type BrowserContext, chromium } from "playwright-core";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];
const macApplications = [
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
];

export function findBrowser(): string {
  const folders = (process.env.PATH ?? "").split(delimiter);
  const candidates = [...folders.flatMap((folder) => names.map((name) => join(folder, name))), ...macApplications];
  const found = candidates.find((file) => existsSync(file));
  if (!found) throw new Error("Chromium was not found on the search path. Install it and start again.");
  return found;
}

export interface BrowserOptions {
  profile: string;
  hidden: boolean;
  width: number;
  height: number;
  /** Opens the browser's debugging port on loopback, for looking at the running application. */
  devtoolsPort?: number;
}

/** Starts the browser on the profile with one empty window that has neither tabs nor an address bar. */
export function startBrowser(options: BrowserOptions): Promise<BrowserContext> {
  return chromium.launchPersistentContext(options.profile, {
    executablePath: findBrowser(),
    headless: options.hidden,
    viewport: options.hidden ? { width: options.width, height: options.height } : null,
    colorScheme: null,
    // Playwright drops the sandbox for everybody; only root has to do without.
    chromiumSandbox: process.getuid?.() !== 0,
    ignoreDefaultArgs: ["--enable-automation"],
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    args: [
      "--app=data:text/html,<title>Corvanta</title>",
      `--window-size=${options.width},${options.height}`,
      "--disable-blink-features=AutomationControlled",
      "--test-type",
      "--disable-quic",
      "--auto-select-desktop-capture-source=Entire screen",
      "--autoplay-policy=no-user-gesture-required",
      ...(options.devtoolsPort ? [`--remote-debugging-port=${options.devtoolsPort}`] : []),
    ],
  });
}
