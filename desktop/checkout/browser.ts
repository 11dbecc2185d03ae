import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";
import { type BrowserContext, chromium } from "playwright-core";
import { prepareBrowserProfile } from "./browser-profile.ts";
import type { WindowLook } from "./window-look.ts";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];
const macApplications = [
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
];
const installCommands: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "brew install google-chrome",
  win32: "winget install Google.Chrome",
};
const windowsPrograms = ["Google/Chrome/Application/chrome.exe", "Microsoft/Edge/Application/msedge.exe"];

export function findBrowser(env = process.env): string {
  const folders = (env.PATH ?? "").split(delimiter);
  const windowsFolders = [env.PROGRAMFILES, env["PROGRAMFILES(X86)"], env.LOCALAPPDATA].filter(
    (folder) => folder !== undefined,
  );
  const candidates = [
    ...folders.flatMap((folder) => names.map((name) => join(folder, name))),
    ...macApplications.flatMap((program) => [program, join(homedir(), program)]),
    ...windowsPrograms.flatMap((program) => windowsFolders.map((folder) => join(folder, program))),
  ];
  const found = candidates.find((file) => existsSync(file));
  if (found) return found;
  const command = installCommands[process.platform] ?? "sudo apt-get install chromium";
  throw new Error(`Corvanta needs Chromium, Chrome or Edge. Install with: ${command}`);
}

export interface BrowserOptions {
  profile: string;
  /** Its pages alone may use the clipboard, the microphone and the like. */
  applicationOrigin: string;
  hidden: boolean;
  look: WindowLook;
  /** The picture that stands for the window, as a data address. */
  icon?: string;
  /** Opens the browser's debugging port on loopback, for looking at the running application. */
  devtoolsPort?: number;
  /** Replaces the machine's microphones by one that beeps, or that plays the WAV file in a loop, and fakes the screen. */
  fakeMicrophone?: "beep" | (string & {});
}

/** Tells the window that the browser was started with from those that it opens by itself. */
export function startAddress({ look, icon = "data:," }: Pick<BrowserOptions, "look" | "icon">): string {
  const startPage = `<html style="background:${look.background}"><title>Corvanta</title><link rel="icon" href="${icon}">`;
  return `data:text/html,${encodeURIComponent(startPage)}`;
}

/** Starts the browser on the profile with one empty window that has neither tabs nor an address bar. */
export function startBrowser(options: BrowserOptions): Promise<BrowserContext> {
  prepareBrowserProfile(options.profile, options.applicationOrigin);
  const { x, y, width, height, isDarkerThanDesktop } = options.look;
  return chromium.launchPersistentContext(options.profile, {
    executablePath: findBrowser(),
    headless: options.hidden,
    viewport: options.hidden ? { width, height } : null,
    // The browser is told to be dark, but the page must go on seeing the desktop as it is.
    colorScheme: isDarkerThanDesktop ? "light" : null,
    env: { ...process.env, ...(isDarkerThanDesktop && { GTK_THEME: "Adwaita:dark" }) },
    // Playwright drops the sandbox for everybody; only root has to do without.
    chromiumSandbox: process.getuid?.() !== 0,
    // With its blocker on, the browser opens only the popups that a user's gesture asked for.
    ignoreDefaultArgs: ["--enable-automation", "--disable-popup-blocking"],
    handleSIGINT: false,
    handleSIGTERM: false,
    handleSIGHUP: false,
    args: [
      `--app=${startAddress(options)}`,
      `--window-size=${width},${height}`,
      ...(x === undefined ? [] : [`--window-position=${x},${y}`]),
      "--disable-blink-features=AutomationControlled",
      ...(isDarkerThanDesktop ? ["--force-dark-mode"] : []),
      "--test-type",
      "--disable-quic",
      // Its maker's servers for sign-in and updates, which it asks at each start. It never connects to this port.
      "--gaia-url=http://127.0.0.1:9/",
      "--component-updater=url-source=http://127.0.0.1:9/",
      "--auto-select-desktop-capture-source=Entire screen",
      "--autoplay-policy=no-user-gesture-required",
      ...fakeMicrophoneSwitches(options.fakeMicrophone),
      ...(options.devtoolsPort ? [`--remote-debugging-port=${options.devtoolsPort}`] : []),
    ],
  });
}

function fakeMicrophoneSwitches(sound: string | undefined): string[] {
  if (!sound) return [];
  return [
    "--use-fake-device-for-media-stream",
    // Without a display, a wish to capture the screen would wait for ever.
    "--use-fake-ui-for-media-stream",
    ...(sound === "beep" ? [] : [`--use-file-for-fake-audio-capture=${sound}`]),
  ];
}
