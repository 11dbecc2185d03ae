import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, chromium, type Locator, type Page } from "playwright-core";
import {
  practiceKey,
  type StandInGateway,
  type StandInGatewayOptions,
  startStandInGateway,
} from "../dev/gateway/stand-in-gateway.ts";
import { killProcessGroupNow } from "../host/core/programs/process-tree.ts";

/** Everything that one walk works with: a data folder of its own, a gateway, and the starts of the application. */
export interface Walk {
  readonly dataFolder: string;
  readonly gateway: StandInGateway;
  /** Starts another gateway at the address of one that was closed. */
  reopenGateway(): Promise<void>;
  start(env?: NodeJS.ProcessEnv): Promise<RunningApplication>;
  /** Starts without waiting for a window; a second start on the same data ends by itself. */
  launch(env?: NodeJS.ProcessEnv): Launched;
  /** Ends what still runs and removes the data. */
  end(): Promise<void>;
}

/** An application that a walk has started, and its main window's page as a user would use it. */
export interface RunningApplication {
  page: Page;
  processId: number;
  output(): string;
  /** Ends in order, as when the user closes the window. */
  quit(): Promise<void>;
  /** Ends at once, as when the power goes. */
  kill(): Promise<void>;
}

export interface Launched {
  child: ChildProcess;
  output(): string;
}

export async function beginWalk(gatewayOptions?: StandInGatewayOptions): Promise<Walk> {
  const dataFolder = mkdtempSync(join(tmpdir(), "corvanta-walk-"));
  let gateway = await startStandInGateway(gatewayOptions);
  const launched: Launched[] = [];

  function launch(env: NodeJS.ProcessEnv = {}): Launched {
    const child = spawn(process.execPath, ["--disable-warning=ExperimentalWarning", "dev/start.ts"], {
      env: {
        ...process.env,
        CORVANTA_DEV_DATA_ROOT: dataFolder,
        CORVANTA_GATEWAY_ORIGIN: gateway.origin,
        CORVANTA_HIDDEN: "1",
        ...env,
      },
      detached: true,
      windowsHide: true,
    });
    let text = "";
    for (const stream of [child.stdout, child.stderr]) {
      stream.on("data", (piece) => {
        text += piece;
      });
    }
    const started = { child, output: () => text };
    launched.push(started);
    return started;
  }

  return {
    dataFolder,
    get gateway() {
      return gateway;
    },
    async reopenGateway() {
      gateway = await startStandInGateway({ ...gatewayOptions, port: Number(new URL(gateway.origin).port) });
    },
    launch,
    async start(env) {
      const port = await freePort();
      const started = launch({ ...env, CORVANTA_DEVTOOLS_PORT: String(port) });
      await opened(started);
      // Only a local browser is handed files by their paths, as a user hands them.
      const page = await mainPage(await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { isLocal: true }));
      const { child, output } = started;
      return {
        page,
        processId: child.pid as number,
        output,
        async quit() {
          // Windows would only end the process, in the middle of its work.
          if (process.platform === "win32") await page.close();
          else child.kill("SIGTERM");
          await ended(child);
        },
        async kill() {
          killGroup(child);
          await ended(child);
        },
      };
    },
    async end() {
      for (const { child } of launched) killGroup(child);
      await Promise.all(launched.map(({ child }) => ended(child)));
      await gateway.close();
      rmSync(dataFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Signs in with the practice key at the gate of a first start, as someone who has declined the tour. */
export async function signIn(page: Page, key = practiceKey): Promise<void> {
  await page.evaluate(() =>
    corvantaApi.updateDesktopPreferences({ newUserTour: { autoPromptDismissedAt: new Date().toISOString() } }),
  );
  await page.click("#velmora-login-use-api-key");
  await enterKey(page, key);
}

export async function enterKey(page: Page, key = practiceKey): Promise<void> {
  await typeInto(page, "#velmora-login-key", key);
  await page.keyboard.press("Enter");
}

/** Replaces the text of a field with real key events, which its key handlers see. */
export async function typeInto(page: Page, field: string | Locator, text: string): Promise<void> {
  await (typeof field === "string" ? page.locator(field) : field).click();
  await page.keyboard.press("ControlOrMeta+A");
  await page.keyboard.type(text);
}

/** The workbench stands open: neither gate nor overlay lies above it. */
export async function workbenchOpens(page: Page): Promise<void> {
  await page.waitForFunction(
    () =>
      !document.body.classList.contains("velmora-login-active") &&
      document.querySelector("#account-loading-overlay")?.checkVisibility() === false,
  );
}

/** Opens the folder through the dialog, and makes it first where it is missing. */
export async function openFolder(page: Page, path: string): Promise<void> {
  mkdirSync(path, { recursive: true });
  await chooseFolder(page, path);
}

/** Opens the folder, whose path is of the system that the host runs on. */
export async function chooseFolder(page: Page, path: string): Promise<void> {
  await page.keyboard.press("ControlOrMeta+O");
  const dialog = page.frameLocator(".desktop-dialog iframe");
  // Without a click into the field first.
  await dialog.locator("[role=listbox]:focus").waitFor();
  await page.keyboard.type(path);
  await dialog.getByRole("button", { name: "打开" }).click();
  // The answer brings the new chat into view, over whatever was opened before it came.
  await page.locator(`#welcome-project-picker-trigger[data-tooltip=${JSON.stringify(path)}]`).waitFor();
}

/** Opens an app's panel from the hub. */
export async function openApp(page: Page, name: RegExp): Promise<void> {
  await workbenchOpens(page);
  await page.click("#sidebar-skills-apps-button");
  await page.getByRole("tab", { name: "技能" }).click();
  await page.locator("#capability-hub").getByRole("button", { name }).first().click();
}

/** Types a prompt into the composer and sends it. */
export async function send(page: Page, prompt: string): Promise<void> {
  await page.click("#composer-input");
  await page.keyboard.type(prompt);
  await page.keyboard.press("Enter");
}

/** Keeps the next toast on screen, as a pointer resting on it does, however long the walk takes to reach it. */
export async function holdNextToast(page: Page): Promise<void> {
  await page.evaluate(() => {
    new MutationObserver((changes, observer) => {
      const added = changes.flatMap(({ addedNodes }) => [...addedNodes]);
      const toast = added.find((node) => node instanceof Element && node.matches(".toast"));
      if (toast?.dispatchEvent(new PointerEvent("pointerenter"))) observer.disconnect();
    }).observe(document.body, { childList: true, subtree: true });
  });
}

export function ended(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return Promise.resolve();
  return new Promise((resolve) => child.once("exit", () => resolve()));
}

export async function opened({ child, output }: Launched, seconds = 60): Promise<void> {
  for (let attempt = 0; attempt < seconds * 20; attempt++) {
    if (/Corvanta is open/.test(output())) return;
    if (child.exitCode !== null) break;
    await wait(50);
  }
  throw new Error(`The application did not open:\n${output()}`);
}

async function mainPage(browser: Browser): Promise<Page> {
  const page = browser.contexts()[0]?.pages()[0];
  if (!page) throw new Error("The application has no window.");
  page.setDefaultTimeout(30_000);
  await page.waitForFunction(() => typeof corvantaApi === "object" && document.readyState === "complete");
  return page;
}

/** The browser belongs to the group of the process that started it. Windows gives the id of an ended one to the next. */
function killGroup(child: ChildProcess): void {
  if (process.platform !== "win32" || child.exitCode === null) killProcessGroupNow(child.pid as number);
}

export function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const { port } = server.address() as { port: number };
      server.close(() => resolve(port));
    });
  });
}
