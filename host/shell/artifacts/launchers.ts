import { spawn } from "node:child_process";
import { once } from "node:events";
import { windowsSystemProgram } from "../../core/programs/find-program.ts";
import type { AppLocations, DetectedApp } from "./installed-apps.ts";

export interface Launchers {
  launchApp(app: DetectedApp, path: string): Promise<void>;
  /** Shows the system's chooser of an application for the file. */
  chooseApp?(path: string): Promise<void>;
  openTerminal?(folder: string): Promise<void>;
}

interface StartOptions {
  cwd?: string;
  argv0?: string;
  windowsHide?: boolean;
  windowsVerbatimArguments?: boolean;
}

const MAC_OPEN = "/usr/bin/open";

/** The outside programs that the platform has for an artifact. */
export function createLaunchers({ platform, env, exists }: AppLocations, start = startDetached): Launchers {
  if (platform === "darwin") {
    const openWith = (name: string, path: string) => start(MAC_OPEN, ["-a", name, "--", path]);
    return {
      launchApp: ({ executable }, path) => openWith(executable, path),
      ...(exists(MAC_OPEN) && { openTerminal: (folder) => openWith("Terminal", folder) }),
    };
  }

  // Started as hidden, an application would hide its own first window.
  const launchers: Launchers = { launchApp: (app, path) => start(app.executable, [path], { windowsHide: false }) };
  if (platform !== "win32") return launchers;
  const inSystemFolder = (path: string) => windowsSystemProgram(path, env);
  const rundll = inSystemFolder("rundll32.exe");
  const powershell = inSystemFolder("WindowsPowerShell\\v1.0\\powershell.exe");
  if (exists(rundll)) {
    // The chooser takes the rest of its command line as the path, quotes included.
    const options = { windowsVerbatimArguments: true, argv0: "rundll32.exe" };
    launchers.chooseApp = (path) => start(rundll, ["shell32.dll,OpenAs_RunDLL", path], options);
  }
  if (exists(powershell)) {
    // A shell without input ends at once; the console host gives it a window and streams of its own.
    const args = [powershell, "-NoLogo", "-NoProfile", "-NoExit"];
    launchers.openTerminal = (cwd) => start(inSystemFolder("conhost.exe"), args, { cwd, windowsHide: false });
  }
  return launchers;
}

/** Resolves as soon as the process exists; it outlives the host. */
async function startDetached(executable: string, args: string[], options: StartOptions = {}): Promise<void> {
  const child = spawn(executable, args, { detached: true, stdio: "ignore", windowsHide: true, ...options });
  await once(child, "spawn");
  child.unref();
}
