import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, chromium, type Page } from "playwright-core";

/** An application that a walk has started, and its main window's page as a person would use it. */
export interface RunningApplication {
  page: Page;
  output(): string;
  /** Ends in order, as when the person closes the window. */
  quit(): Promise<void>;
  /** Ends at once, as when the power goes. */
  kill(): Promise<void>;
}

export interface Launched {
  child: ChildProcess;
  output(): string;
}

/** An empty folder for the application's data, removed when the test is over. */
export function createDataFolder(): { path: string; remove(): void } {
  const path = mkdtempSync(join(tmpdir(), "corvanta-walk-"));
  return { path, remove: () => rmSync(path, { recursive: true, force: true, maxRetries: 5 }) };
}

export async function startApplication(dataFolder: string, env: NodeJS.ProcessEnv = {}): Promise<RunningApplication> {
  const port = await freePort();
  const { child, output } = launch(dataFolder, { ...env, CORVANTA_DEVTOOLS_PORT: String(port) });
  const browser = await attach(port, { child, output });
  const page = browser.contexts()[0]?.pages()[0];
  if (!page) throw new Error(`No window opened:\n${output()}`);
  await page.waitForFunction(() => typeof corvantaApi === "object" && document.readyState === "complete");
  return {
    page,
    output,
    async quit() {
      child.kill("SIGTERM");
      await ended(child);
    },
    async kill() {
      process.kill(-(child.pid as number), "SIGKILL");
      await ended(child);
    },
  };
}

/** Starts the application without waiting for a window; a second start on the same data ends by itself. */
export function launch(dataFolder: string, env: NodeJS.ProcessEnv = {}): Launched {
  const child = spawn("node", ["--disable-warning=ExperimentalWarning", "dev/start.ts"], {
    env: { ...process.env, CORVANTA_DEV_DATA_ROOT: dataFolder, DISPLAY: "", ...env },
    detached: true,
  });
  let text = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.on("data", (piece) => {
      text += piece;
    });
  }
  return { child, output: () => text };
}

export function ended(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return Promise.resolve();
  return new Promise((resolve) => child.once("exit", () => resolve()));
}

async function attach(port: number, { child, output }: Launched): Promise<Browser> {
  await opened({ child, output });
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
}

export async function opened({ child, output }: Launched): Promise<void> {
  for (let attempt = 0; attempt < 200; attempt++) {
    if (/Corvanta is open/.test(output())) return;
    if (child.exitCode !== null) break;
    await wait(50);
  }
  child.kill("SIGKILL");
  throw new Error(`The application did not open:\n${output()}`);
}

function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const { port } = server.address() as { port: number };
      server.close(() => resolve(port));
    });
  });
}
