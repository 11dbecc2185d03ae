import { type ChildProcess, spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Duplex } from "node:stream";
import { PipeFrames } from "../../../host/features/video/capture/pipe-frames.ts";
import { ExplainedRenderError } from "../../../shared/video/render-failure.ts";

const UNUSED_FEATURES = [
  ...["InitialWebUI", "PreloadTopChromeWebUI", "WebUIReloadButton"],
  ...["WebUIOmniboxPopup", "WebUIOmniboxAimPopup", "WebUIOmniboxFullPopup"],
  ...["SpareRendererForSitePerProcess", "BackForwardCache", "RenderDocument", "PaintHolding"],
  ...["Translate", "MediaRouter", "OptimizationHints"],
];

/** For every browser of the runtime: it finds no host, not even by address, and does nothing in the background. */
export const LOCKED_BROWSER_SWITCHES = [
  "--host-resolver-rules=MAP * ~NOTFOUND",
  "--force-webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--webrtc-ip-handling-policy=disable_non_proxied_udp",
  "--no-proxy-server",
  "--no-first-run",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-extensions",
  "--disable-breakpad",
  "--disable-dev-shm-usage",
  "--disable-gpu",
  "--disable-software-rasterizer",
  "--disable-sync",
  "--disable-default-apps",
  "--disable-component-extensions-with-background-pages",
  // A render starts the browser seven times, and every process saved counts. Nobody sees its toolbar.
  "--in-process-gpu",
  "--enable-features=NetworkServiceInProcess2",
  `--disable-features=${UNUSED_FEATURES.join(",")}`,
  "--disable-lcd-text",
  "--force-color-profile=srgb",
  "--password-store=basic",
  "--use-mock-keychain",
  "--mute-audio",
  // Chromium refuses to run as root with its sandbox.
  ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
];

/** A headless browser, driven over its DevTools pipe. */
export class Browser {
  /** Emits each event of the protocol under its method, with its parameters and its session. */
  readonly events = new EventEmitter();
  readonly #profile = mkdtempSync(join(tmpdir(), "video-corvanta-browser-"));
  readonly #process: ChildProcess;
  readonly #ended: Promise<never>;
  readonly #pending = new Map<number, PromiseWithResolvers<unknown>>();
  #lastId = 0;

  constructor(executable: string, switches: readonly string[] = []) {
    const own = ["--headless=new", "--remote-debugging-pipe", "--hide-scrollbars", `--user-data-dir=${this.#profile}`];
    // It stays in the driver's process group, so whatever ends the driver ends it too.
    this.#process = spawn(executable, [...switches, ...own, "--no-startup-window"], {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    });
    let complaint = "";
    this.#process.stderr!.on("data", (text) => {
      complaint = (complaint + text).slice(-1_000);
    });
    this.#ended = new Promise((_, reject) => {
      const end = () => reject(new ExplainedRenderError("browser_ended", `The browser has ended. ${complaint}`));
      // Its last words are read first.
      this.#process.on("error", reject).on("exit", () => setImmediate(end));
    });
    // Commands report the end; nobody may be waiting for one.
    this.#ended.catch(() => {});
    const [commands, answers] = this.#process.stdio.slice(3) as Duplex[];
    for (const pipe of [commands, answers]) pipe!.on("error", () => {});
    const frames = new PipeFrames();
    answers!.on("data", (chunk: Buffer) => frames.push(chunk).forEach(this.#receive, this));
    this.#ended.catch((error) => {
      for (const command of this.#pending.values()) command.reject(error);
    });
  }

  send<Result>(method: string, params: object = {}, sessionId?: string): Promise<Result> {
    if (this.#process.exitCode !== null || this.#process.signalCode !== null) return this.#ended;
    const id = ++this.#lastId;
    const command = Promise.withResolvers<unknown>();
    this.#pending.set(id, command);
    (this.#process.stdio[3] as Duplex).write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return command.promise as Promise<Result>;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    // The browser quits when its pipe closes, also with a page that hangs.
    this.#process.stdio[3]?.destroy();
    const impatience = setTimeout(() => this.#process.kill("SIGKILL"), 2_000);
    await this.#ended.catch(() => clearTimeout(impatience));
    await rm(this.#profile, { recursive: true, force: true, maxRetries: 5 });
  }

  #receive(frame: string): void {
    const { id, result, error, method, params, sessionId } = JSON.parse(frame);
    if (id === undefined) return void this.events.emit(method, params, sessionId);
    const command = this.#pending.get(id);
    this.#pending.delete(id);
    if (error) command?.reject(new Error(error.message));
    else command?.resolve(result);
  }
}
