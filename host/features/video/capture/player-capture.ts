/*
 * Starts a browser on a local page, waits until the wanted frame is shown, and writes a picture of
 * one element to a file. The request is checked before anything starts. Then a protocol client and
 * a shutdown controller are tied together, so that a failure of either side ends the session.
 * Commands run one after the other: attach to the page, navigate, poll for readiness, take the
 * screenshot. The browser is told to end whatever the outcome, but only a success waits until it
 * has closed.
 */
import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { writeFile } from "node:fs/promises";
import type { Duplex } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { ChromeShutdownController } from "./browser-shutdown.ts";
import { type CaptureRequest, validateRequest } from "./capture-request.ts";
import { CANCELLED, CdpClient, TIMED_OUT } from "./devtools-client.ts";

interface CaptureSettings {
  spawn(file: string, args: string[], options: SpawnOptions): ChildProcess;
  wait(ms: number): Promise<void>;
  writeFile(path: string, bytes: Buffer): Promise<void>;
  /** For the whole session with the browser, and again for its end. */
  timeoutMs: number;
}

interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

const MAX_SCREENSHOT_BYTES = 16 * 1024 * 1024;
const POLL_MS = 10;

/** Takes a picture of one frame of a preview, in a browser that is started for it alone. */
export class ChromeCdpVideoCorvantaCapturePort {
  readonly #executable: string;
  readonly #settings: CaptureSettings;

  constructor(executable: string, settings: Partial<CaptureSettings> = {}) {
    this.#executable = executable;
    // The given settings come last and win over the defaults. A setting passed as undefined also
    // wins, and so removes its default.
    this.#settings = { spawn, wait: delay, writeFile, timeoutMs: 2_000, ...settings };
  }

  async capturePlayerTarget(request: CaptureRequest, signal?: AbortSignal): Promise<void> {
    if (!this.#executable) throw new Error("fixed Chrome Headless Shell executable is required");
    validateRequest(request);
    if (signal?.aborted) throw new Error(CANCELLED);

    const { timeoutMs } = this.#settings;
    const browser = this.#start(request.url);
    // The first three slots are ignored. The browser reads commands from descriptor 3 and writes
    // answers to descriptor 4.
    const [commands, answers] = (browser.stdio?.slice(3) ?? []) as (Duplex | null)[];
    const shutdown = new ChromeShutdownController(browser, [commands, answers], timeoutMs);
    if (!commands || !answers) {
      // Besides the kill, this puts an error listener on the child. A process that could not start
      // reports that in a later event, which would otherwise go unheard.
      shutdown.terminate();
      throw new Error("Chrome CDP pipes are unavailable");
    }
    const client = new CdpClient(commands, answers, timeoutMs, signal, () => shutdown.terminate());
    // An error of the process itself now fails the client just as a broken pipe does.
    shutdown.connect(client.connectionFailed, client.releaseTerminalListeners);
    try {
      await this.#capture(client, request);
    } finally {
      // The client closes first, so that the pipes that end with the browser do not count as a
      // failure. After an earlier failure both calls change nothing.
      client.close();
      shutdown.terminate();
    }
    // Reached only after a success. An error leaves through the finally block and does not wait
    // for the browser to close.
    await shutdown.terminateAndWait();
  }

  #start(url: string): ChildProcess {
    try {
      const args = ["--headless=new", "--remote-debugging-pipe", "--hide-scrollbars", url];
      const stdio: SpawnOptions["stdio"] = ["ignore", "ignore", "ignore", "pipe", "pipe"];
      // It opens a socket in the temporary folder, and a socket's path may hold only about a hundred characters.
      const env = { ...process.env, TMPDIR: "/tmp" };
      return this.#settings.spawn(this.#executable, args, { stdio, env, windowsHide: true });
    } catch (cause) {
      throw new Error("Chrome CDP capture could not start", { cause });
    }
  }

  async #capture(client: CdpClient, request: CaptureRequest): Promise<void> {
    const sessionId = await attachToPageTarget(client, request.url);
    await client.command("Page.enable", undefined, sessionId);
    await client.command("Runtime.enable", undefined, sessionId);
    await client.command("Page.navigate", { url: request.url }, sessionId);
    const clip = { ...(await this.#readyRect(client, request, sessionId)), scale: 1 };
    const shot = await client.command<{ data?: unknown }>("Page.captureScreenshot", { format: "png", clip }, sessionId);

    const data = shot?.data;
    // Base64 spends four characters on three bytes, so a text of more than 22,369,622 characters
    // is refused before memory is spent on decoding it.
    const png = isText(data) && data.length <= Math.ceil((MAX_SCREENSHOT_BYTES * 4) / 3) && Buffer.from(data, "base64");
    // The decoded size is measured again. Missing, empty and oversized data all end in the same
    // error.
    if (!png || png.length === 0 || png.length > MAX_SCREENSHOT_BYTES) {
      throw new Error("Chrome CDP screenshot exceeds limit");
    }
    await this.#settings.writeFile(request.output, png).catch((cause) => {
      // If the session failed during the write, its reason is reported in place of the write
      // error.
      client.assertHealthy();
      throw new Error("Chrome CDP screenshot could not be written", { cause });
    });
    // A stop or a timeout during the write still fails the capture, although the file may be there
    // already.
    client.assertHealthy();
  }

  async #readyRect(client: CdpClient, request: CaptureRequest, sessionId: string): Promise<Rectangle> {
    const { wait, timeoutMs } = this.#settings;
    const params = { expression: readinessExpression(request), returnByValue: true };
    // The pause of 10 ms is in the loop's last clause, so a continue goes through it too. The
    // client's own timer started earlier with the same limit and can end the wait first, with the
    // same message.
    for (const deadline = Date.now() + timeoutMs; Date.now() <= deadline; await wait(POLL_MS)) {
      type Answer = { result?: { value?: { ready?: boolean; rect?: Rectangle } } };
      const state = (await client.command<Answer>("Runtime.evaluate", params, sessionId))?.result?.value;
      if (!state?.ready) continue;
      const { x, y, width, height } = state.rect ?? ({} as Rectangle);
      // The position may be zero or negative, but the size must be positive. An element that is
      // ready with a bad rectangle fails at once, without further polls. A missing rectangle gives
      // four undefined values and fails likewise.
      if ([x, y, width, height].every(Number.isFinite) && width > 0 && height > 0) return { x, y, width, height };
      throw new Error("Chrome CDP target rectangle is invalid");
    }
    throw new Error(TIMED_OUT);
  }
}

async function attachToPageTarget(client: CdpClient, url: string): Promise<string> {
  const targets = (await client.command<{ targetInfos?: unknown }>("Target.getTargets"))?.targetInfos;
  const pages = (Array.isArray(targets) ? targets : []).filter(isRecord).filter(({ type }) => type === "page");
  // Prefers the page that already shows the address. Otherwise the first page will do, since the
  // capture navigates it there afterwards.
  const targetId = (pages.find((page) => page.url === url) ?? pages[0])?.targetId;
  if (!isNonBlank(targetId)) throw new Error("Chrome CDP page target is unavailable");
  // With flatten, the session's messages travel over the same pipe and carry a session id, which
  // the client compares in each answer.
  const attached = await client.command<{ sessionId?: unknown }>("Target.attachToTarget", { targetId, flatten: true });
  if (!isNonBlank(attached?.sessionId)) throw new Error("Chrome CDP page session is unavailable");
  return attached.sessionId;
}

/**
 * Builds the script that runs in the page. Each string goes in as a JSON literal, so quotes in a
 * selector such as [data-id="a"] cannot end it early. The rectangle is measured in the same run as
 * the check, so the page cannot move on to another frame between the two.
 */
function readinessExpression({ selector, readyAttribute, readyValue, frameAttribute, frameValue }: CaptureRequest) {
  const has = (name: string, value: string) =>
    `target.getAttribute(${JSON.stringify(name)}) === ${JSON.stringify(value)}`;
  return `(() => {
    const target = document.querySelector(${JSON.stringify(selector)});
    if (!(target && ${has(readyAttribute, readyValue)} && ${has(frameAttribute, frameValue)})) return { ready: false };
    const { x, y, width, height } = target.getBoundingClientRect();
    return { ready: true, rect: { x, y, width, height } };
  })()`;
}
