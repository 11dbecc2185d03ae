/*
 * Opens a web page in a browser process of its own and drives it over devtools sessions. The
 * connection gate comes first, because its proxy address is one of the browser's switches, and a
 * page is handed out only after `prepare` has attached to it and set up its guards. Loading rests
 * on events: listeners on the top frame record what it shows in `#loading`, and `load` sleeps on
 * that state's signal until its own load has ended. Closing, aborting, a crash and the browser's
 * exit meet in `#end`, whose first call sets the failure for good.
 */
import { randomUUID } from "node:crypto";
import { setImmediate as nextTurn, setTimeout as wait } from "node:timers/promises";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { createSignal } from "../../../shared/signal.ts";
import type { HiddenPage, HiddenPageOptions, PageArea, PagePicture } from "../../../shared/system/hidden-pages.ts";
import { type ConnectionGate, openConnectionGate } from "./connection-gate.ts";
import type { Devtools } from "./devtools-pipe.ts";
import { type PageBrowser, startPageBrowser } from "./page-browser.ts";
import { guardPage } from "./page-guards.ts";
import { pictureOf } from "./page-picture.ts";

const START_LIMIT_MS = 60_000;
/**
 * Counted in UTF-16 units inside the page, with the one-character mark, before the text crosses
 * the pipe: 33,554,432 at most.
 */
const MAX_RESULT_LENGTH = 32 * 1024 * 1024;
/** The largest texture that the browser draws. */
const MAX_PICTURE_SIDE = 16_384;

/** Starting a browser holds the host for a moment, which must not add up when several pages are opened at once. */
const startsInTurn = createSerialQueue();

/** A browser's window can't be hidden, so one with a title appears at once, if there is a display. */
export async function openHiddenPage(options: HiddenPageOptions, { hasDisplay = false } = {}): Promise<HiddenPage> {
  const gate = await openConnectionGate(options.allowsServer);
  let page: BrowserPage | undefined;
  // The limit works by closing the page, which ends the pipe that `prepare` sends on and kills the
  // browser. It has to be cleared afterwards, or it would close a page already in use.
  const timer = setTimeout(() => page?.close(), START_LIMIT_MS);
  try {
    await startsInTurn(() => nextTurn());
    // The signal may have been aborted during the waits above, and a listener added to an aborted
    // signal is never called.
    options.signal?.throwIfAborted();
    page = new BrowserPage(options, gate, hasDisplay && options.windowTitle !== undefined);
    await page.prepare();
    return page;
  } catch (error) {
    // Once constructed, the page owns the gate and closes it in `#end`. Before that, the gate has
    // to be closed by itself.
    await (page ?? gate).close();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

class BrowserPage implements HiddenPage {
  readonly closed = createSignal();
  address = "about:blank";

  readonly #options: HiddenPageOptions;
  readonly #gate: ConnectionGate;
  readonly #hasWindow: boolean;
  readonly #process: PageBrowser;
  readonly #browser: Devtools;
  /**
   * Set by `prepare`, so the methods that send to the page work only after it.
   */
  #page!: Devtools;
  /**
   * Undefined as long as the page is open, so it also serves as the mark of a closed page.
   */
  #failure: Error | undefined;
  readonly #givenDocuments = new Map<string, string>();
  /** The loads that the top frame has shown since the last `load`, and whether the latest of them has ended. */
  readonly #loading = { shown: new Set<string>(), hasStopped: true, changed: createSignal() };
  /**
   * Kept in a field because `removeEventListener` needs the very function that was added.
   */
  readonly #closeOnSignal = () => void this.close();

  constructor(options: HiddenPageOptions, gate: ConnectionGate, hasWindow: boolean) {
    this.#options = options;
    this.#gate = gate;
    this.#hasWindow = hasWindow;
    // Without `<` and `&` a title can neither end its element nor form an entity: "A<B" becomes "A
    // B". The encoding then keeps characters such as `#` from cutting the data address short.
    const startPage = encodeURIComponent(`<title>${options.windowTitle?.replace(/[<&]/g, " ")}</title>`);
    const look = hasWindow
      ? [`--app=data:text/html;charset=utf-8,${startPage}`]
      : ["--headless", "--no-startup-window", "--hide-scrollbars", "--mute-audio"];
    this.#process = startPageBrowser([`--proxy-server=${gate.proxyAddress}`, ...look]);
    this.#browser = this.#process.pipe.session();
    void this.#process.ended.then(() => this.#end("The page's browser has ended."));
    options.signal?.addEventListener("abort", this.#closeOnSignal);
  }

  async prepare(): Promise<void> {
    const browser = this.#browser;
    const target = await (this.#hasWindow ? findWindow(browser) : createTarget(browser));
    const { sessionId } = await browser.send("Target.attachToTarget", { targetId: target.targetId, flatten: true });
    const page = this.#process.pipe.session(sessionId);
    this.#page = page;
    // The listeners must be in place before `guardPage` sends `Page.enable`, which starts these
    // events.
    this.#followTopFrame(target.targetId);
    page.on("Inspector.targetCrashed", () => this.#end("The page has crashed."));
    browser.on("Target.detachedFromTarget", () => this.#end("The page has been closed."));
    // A document is deleted as it is handed out, so a reload of its address is filtered like any
    // other request.
    const takeDocument = (address: string) => {
      const html = this.#givenDocuments.get(address);
      this.#givenDocuments.delete(address);
      return html;
    };
    const { allowsRequest, width, height } = this.#options;
    await guardPage({ browser, page, ...target, gate: this.#gate, allowsRequest, takeDocument });
    // Sites should show what they show in a window.
    const { userAgent } = await browser.send("Browser.getVersion");
    await page.send("Emulation.setUserAgentOverride", { userAgent: userAgent.replace("HeadlessChrome", "Chrome") });
    await this.resize(width, height);
  }

  get isClosed(): boolean {
    return this.#failure !== undefined;
  }

  async load(address: string): Promise<void> {
    if (!/^https?:\/\//i.test(address)) throw new Error("A hidden page loads only http and https addresses.");
    const loading = this.#loading;
    // Cleared before the command is sent, because the frame's events may arrive ahead of its
    // answer. If the page moves on to a second load before the first has ended, both ids are in
    // the set and the wait lasts until the second ends too.
    loading.shown.clear();
    const { loaderId, errorText } = await this.#page.send("Page.navigate", { url: address });
    if (errorText) throw new Error(`${errorText} loading ${address}`);
    // A move within the document has no load of its own.
    while (loaderId && !(loading.shown.has(loaderId) && loading.hasStopped)) {
      if (this.#failure) throw this.#failure;
      // Nothing is awaited between the check and the subscription, so no event slips through. `on`
      // returns the function that unsubscribes, which `finally` runs.
      const changed = Promise.withResolvers<void>();
      await changed.promise.finally(loading.changed.on(changed.resolve));
    }
  }

  /** The browser refuses a data address of more than 2 MB. */
  loadHtml(html: string): Promise<void> {
    // The `.invalid` domain is reserved and never resolves; the guard answers the request from
    // `#givenDocuments`. A random name gives each document an origin of its own.
    const address = `https://${randomUUID()}.invalid/`;
    this.#givenDocuments.set(address, html);
    return this.load(address);
  }

  /**
   * The script must be an expression, since it is placed in parentheses; the line break after it
   * lets it end in a line comment. The text that comes back starts with "=" for a result and "!"
   * for a failure: `1 + 1` gives "=2" and so 2, `undefined` gives a bare "=", and an error with
   * the message "no" gives "!no", which is thrown here.
   */
  async runScript(expression: string): Promise<unknown> {
    // The page may have replaced every function, but not the length of a string.
    const bounded = `(async () => {
      let text;
      try { text = "=" + (JSON.stringify(await (${expression.replace(/;\s*$/, "")}\n)) ?? ""); }
      catch (error) { try { text = "!" + (error?.message ?? error); } catch { text = "!The script failed."; } }
      return text.length > ${MAX_RESULT_LENGTH} ? "!The script's result is too large." : text;
    })()`;
    const call = { expression: bounded, awaitPromise: true, userGesture: true };
    const { result, exceptionDetails } = await this.#page.send("Runtime.evaluate", call);
    // Reached when the wrapper itself fails, for example because the expression doesn't parse.
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    const text = String(result.value);
    if (text.startsWith("!")) throw new Error(text.slice(1, 1_000));
    return text === "=" ? undefined : JSON.parse(text.slice(1));
  }

  /**
   * With a window, the size is that of the window; without one, it is that of the viewport.
   */
  async resize(width: number, height: number): Promise<void> {
    if (this.#hasWindow) {
      const { windowId } = await this.#page.send("Browser.getWindowForTarget");
      await this.#browser.send("Browser.setWindowBounds", { windowId, bounds: { width, height } });
    } else {
      await this.#page.send("Emulation.setDeviceMetricsOverride", {
        width,
        height,
        deviceScaleFactor: 1,
        mobile: false,
      });
    }
  }

  async contentSize(): Promise<{ width: number; height: number }> {
    const { width, height } = (await this.#page.send("Page.getLayoutMetrics")).cssContentSize;
    return { width, height };
  }

  async capture(area?: PageArea): Promise<PagePicture> {
    // A side of 0.4 rounds to 0 and is raised to 1, and one of 20,000 is cut to 16,384. A larger
    // area is therefore cropped, not scaled down.
    const side = (length: number) => Math.min(Math.max(Math.round(length), 1), MAX_PICTURE_SIDE);
    const clip = area && { x: area.x, y: area.y, width: side(area.width), height: side(area.height), scale: 1 };
    const { data } = await this.#page.send("Page.captureScreenshot", {
      clip,
      captureBeyondViewport: area !== undefined,
    });
    return pictureOf(Buffer.from(data, "base64"));
  }

  async show(): Promise<void> {
    // The title decides, not `#hasWindow`, so a page with a title but no display doesn't throw
    // here.
    if (this.#options.windowTitle === undefined) throw new Error("The page was opened without a window.");
    await this.#page.send("Page.bringToFront");
  }

  close(): Promise<void> {
    this.#end("The page has been closed.");
    return this.#process.ended;
  }

  [Symbol.asyncDispose](): Promise<void> {
    return this.close();
  }

  #followTopFrame(topFrameId: string): void {
    const loading = this.#loading;
    this.#page.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== topFrameId) return;
      // For an error page this keeps the address that failed. The fragment comes separately, with
      // its `#`.
      this.address = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? "");
      loading.shown.add(frame.loaderId);
      loading.hasStopped = false;
    });
    this.#page.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === topFrameId) this.address = url;
    });
    this.#page.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId !== topFrameId) return;
      loading.hasStopped = true;
      loading.changed.emit();
    });
  }

  /**
   * The failure is set first, since it stops repeated calls and is what a waiting `load` throws
   * once `changed` wakes it. The browser's exit, which follows the kill, calls this again without
   * effect.
   */
  #end(reason: string): void {
    if (this.#failure) return;
    this.#failure = new Error(reason);
    this.#options.signal?.removeEventListener("abort", this.#closeOnSignal);
    this.#process.pipe.end(this.#failure);
    this.#process.kill();
    this.#gate.close();
    this.#loading.changed.emit();
    this.closed.emit();
  }
}

/** In a session that lives in memory. */
async function createTarget(browser: Devtools) {
  const { browserContextId } = await browser.send("Target.createBrowserContext");
  const { targetId } = await browser.send("Target.createTarget", { url: "about:blank", browserContextId });
  return { targetId, browserContextId };
}

/** Only the window of the browser's start has neither tabs nor an address bar. */
async function findWindow(browser: Devtools) {
  // The window may take a moment to appear. The loop has no limit of its own and relies on the one
  // in `openHiddenPage`.
  for (;;) {
    const { targetInfos } = await browser.send("Target.getTargets");
    const window = targetInfos.find(({ type }) => type === "page");
    if (window) return { targetId: window.targetId };
    await wait(20);
  }
}
