import type { CDPSession, Page } from "playwright-core";
import { createSignal } from "../../shared/signal.ts";
import type { Bounds, ChildFrame, DesktopWindow, WindowMode } from "../desktop-runtime.ts";
import { CloseGuard } from "./close-guard.ts";
import { servedAddress } from "./pages/addresses.ts";
import { outliveCrashes, tellOfDeadFrames } from "./pages/crashes.ts";
import type { LargeAnswers } from "./pages/large-answers.ts";
import { pathOfBlob, withBlobsRead } from "./pages/large-bytes.ts";
import { holdsLongText, pack } from "./pages/parcel.ts";

interface BrowserBounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: "normal" | "minimized" | "maximized" | "fullscreen";
}

interface LeastSize {
  minWidth: number;
  minHeight: number;
}

type WindowPlace = LeastSize & Partial<Bounds> & { width: number; height: number };

/** A window of the browser, whose placement is read again whenever its page notices a change. */
export class BrowserWindow implements DesktopWindow {
  readonly resized = createSignal();
  readonly moved = createSignal();
  readonly modeChanged = createSignal<WindowMode>();
  readonly focused = createSignal();
  readonly blurred = createSignal();
  readonly minimized = createSignal();
  readonly restored = createSignal();
  readonly closing = createSignal();
  readonly closed = createSignal();
  readonly sessionEnding = createSignal();
  readonly documentReady = createSignal();
  readonly finishedLoading = createSignal();
  readonly frameLoaded = createSignal();
  readonly failedLoading = createSignal<{ code: string; description: string; address: string }>();
  readonly consoleMessage = createSignal<{ level: string; message: string }>();
  readonly processGone = createSignal<string>();

  isDestroyed = false;
  isMinimized = false;
  isFocused = false;
  mode: WindowMode = "normal";
  normalBounds: Bounds;

  readonly id: number;
  readonly page: Page;
  readonly closeGuard: CloseGuard;
  private readonly devtools: CDPSession;
  private readonly browserWindowId: number;
  private readonly least: LeastSize;
  private readonly packLarge: LargeAnswers["pack"];
  private lastPacked: Promise<unknown> = Promise.resolve();
  private address: string | undefined;

  private constructor(
    page: Page,
    devtools: CDPSession,
    browserWindowId: number,
    bounds: Bounds,
    least: LeastSize,
    packLarge: LargeAnswers["pack"],
  ) {
    this.least = least;
    this.packLarge = packLarge;
    this.id = browserWindowId;
    this.page = page;
    this.closeGuard = new CloseGuard(page);
    this.devtools = devtools;
    this.browserWindowId = browserWindowId;
    this.normalBounds = bounds;

    page.on("domcontentloaded", () => {
      // Or the browser's back key and button would lead to the empty start page.
      this.attempt(devtools.send("Page.resetNavigationHistory"));
      this.documentReady.emit();
    });
    page.on("load", () => this.finishedLoading.emit());
    page.on("framenavigated", (frame) => {
      // A frame that goes before it has loaded is nothing to tell of.
      frame.waitForLoadState("load").then(
        () => this.frameLoaded.emit(),
        () => undefined,
      );
    });
    outliveCrashes(page);
    devtools.on("Inspector.targetCrashed", () => this.processGone.emit("crashed"));
    page.once("close", () => this.leave());
  }

  static async open(page: Page, options: WindowPlace, packLarge: LargeAnswers["pack"]): Promise<BrowserWindow> {
    const devtools = await page.context().newCDPSession(page);
    const { windowId } = await devtools.send("Browser.getWindowForTarget");
    const { x, y, width, height } = options;
    // On Linux the title bar lies above these bounds, and a move could push it off the screen. The browser has already
    // opened at the last place, which the desktop corrects where it must.
    const place = process.platform === "linux" ? {} : { left: x, top: y };
    await devtools.send("Browser.setWindowBounds", { windowId, bounds: { ...place, width, height } });
    const bounds = { x: x ?? 0, y: y ?? 0, width, height };
    const window = new BrowserWindow(page, devtools, windowId, bounds, options, packLarge);
    const topFrameId = (await devtools.send("Page.getFrameTree")).frameTree.frame.id;
    await Promise.all([
      window.followConsole(topFrameId),
      window.closeGuard.followNavigations(devtools, topFrameId),
      tellOfDeadFrames(devtools),
    ]);
    return window;
  }

  /** Only the top frame's: what outside pages write in their frames belongs in no log of ours. */
  private async followConsole(topFrameId: string): Promise<void> {
    let topContext: number | undefined;
    this.devtools.on("Runtime.executionContextCreated", ({ context: { id, auxData } }) => {
      if (auxData?.frameId === topFrameId && auxData.isDefault) topContext = id;
    });
    this.devtools.on("Runtime.consoleAPICalled", ({ executionContextId, type, args }) => {
      const message = args.map(({ value, description }) => String(description ?? value)).join(" ");
      if (executionContextId === topContext) this.consoleMessage.emit({ level: type, message });
    });
    this.devtools.on("Runtime.exceptionThrown", ({ exceptionDetails: { executionContextId, exception, text } }) => {
      const message = exception?.description ?? text;
      if (executionContextId === topContext) this.consoleMessage.emit({ level: "error", message });
    });
    await this.devtools.send("Runtime.enable");
  }

  async load(address: string): Promise<void> {
    this.address = address;
    try {
      await this.page.goto(servedAddress(address), { waitUntil: "commit" });
    } catch (error) {
      if (this.isDestroyed) return;
      const description = error instanceof Error ? (error.message.split("\n")[0] ?? "") : String(error);
      this.failedLoading.emit({ code: /net::\w+/.exec(description)?.[0] ?? "unknown", description, address });
    }
  }

  /** Takes over where the browser says that the window stands, and tells what has changed. */
  async readPlacement(isFocused: boolean): Promise<void> {
    if (this.isDestroyed) return;
    const { bounds } = await this.devtools.send("Browser.getWindowBounds", { windowId: this.browserWindowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState = "normal" } = bounds as BrowserBounds;
    if ((windowState === "minimized") !== this.isMinimized) {
      this.isMinimized = windowState === "minimized";
      (this.isMinimized ? this.minimized : this.restored).emit();
    }
    if (windowState !== "minimized" && windowState !== this.mode) {
      this.mode = windowState;
      this.modeChanged.emit(this.mode);
    }
    if (windowState === "normal") {
      this.takeBounds({ x: left, y: top, width, height });
      this.keepLeastSize();
    }
    this.takeFocus(isFocused);
  }

  /** Playwright makes every new document believe that it has the focus, so that none would notice the user leave. */
  followRealFocus(): void {
    const emulateFocus = (enabled: boolean) => this.devtools.send("Emulation.setFocusEmulationEnabled", { enabled });
    // A session can switch off only what it has switched on.
    this.documentReady.on(() => this.attempt(emulateFocus(true).then(() => emulateFocus(false))));
  }

  takeFocus(isFocused: boolean): void {
    if (isFocused === this.isFocused) return;
    this.isFocused = isFocused;
    (isFocused ? this.focused : this.blurred).emit();
  }

  private takeBounds(bounds: Bounds): void {
    const previous = this.normalBounds;
    this.normalBounds = bounds;
    if (bounds.width !== previous.width || bounds.height !== previous.height) this.resized.emit();
    if (bounds.x !== previous.x || bounds.y !== previous.y) this.moved.emit();
  }

  /** The browser lets a window become as small as the user draws it. */
  private keepLeastSize(): void {
    const width = Math.max(this.normalBounds.width, this.least.minWidth);
    const height = Math.max(this.normalBounds.height, this.least.minHeight);
    if (width !== this.normalBounds.width || height !== this.normalBounds.height) this.setBounds({ width, height });
  }

  setMode(mode: WindowMode): void {
    this.setBounds({ windowState: mode });
  }

  private setBounds(bounds: BrowserBounds): void {
    this.attempt(this.devtools.send("Browser.setWindowBounds", { windowId: this.browserWindowId, bounds }));
  }

  loadAgain(): void {
    if (this.address) void this.load(this.address);
  }

  /** The taskbar button is the browser's, and takes no picture from a page. */
  setOverlayIcon(): void {}

  get isVisible(): boolean {
    return !this.isMinimized;
  }

  /** A browser's window can't be hidden, only minimized. */
  hide(): void {
    this.setBounds({ windowState: "minimized" });
  }

  show(): void {
    this.setMode("normal");
  }

  focus(): void {
    if (this.isMinimized) this.setMode("normal");
    this.attempt(this.page.bringToFront());
  }

  close(): void {
    this.attempt(this.page.close());
  }

  send(channel: string, payload: unknown): Promise<void> {
    if (this.isDestroyed) throw new Error("The window has been closed.");
    return this.attempt(this.deliver(channel, payload));
  }

  private async deliver(channel: string, payload: unknown): Promise<void> {
    const packed = holdsLongText(payload) ? this.packLarge({ value: payload }) : { value: pack(payload) };
    // What is sent later is soon ready, and must not overtake it.
    const ready = Promise.all([packed, this.lastPacked]);
    this.lastPacked = ready.catch(() => {});
    const [message] = await ready;
    await this.page.evaluate(
      ([name, content]) =>
        (
          globalThis as unknown as { corvantaReceive?: (channel: string, message: unknown) => Promise<void> | void }
        ).corvantaReceive?.(name as string, content),
      [channel, message],
    );
  }

  /** The arguments of a request of the top frame, with the large byte arrays that it has kept back. */
  completeArguments(args: unknown[]): Promise<unknown[]> {
    return Promise.all(args.map((value) => withBlobsRead(this.devtools, value)));
  }

  pathOfFile(blob: number): Promise<string> {
    return pathOfBlob(this.devtools, blob);
  }

  runScript(script: string): Promise<unknown> {
    return this.page.evaluate(script);
  }

  async insertStyles(css: string): Promise<void> {
    await this.page.addStyleTag({ content: css });
  }

  childFrames(): ChildFrame[] {
    return this.page
      .mainFrame()
      .childFrames()
      .map((frame) => ({ name: frame.name(), address: frame.url(), runScript: (script) => frame.evaluate(script) }));
  }

  private leave(): void {
    this.closing.emit();
    this.isDestroyed = true;
    this.closed.emit();
  }

  /** A page that reloads, closes or dies breaks off what was asked of it; anything else is worth a line. */
  private async attempt(work: Promise<unknown>): Promise<void> {
    try {
      await work;
    } catch (error) {
      if (!this.isDestroyed && !/closed|crashed|destroyed|navigat/i.test((error as Error).message))
        console.error(error);
    }
  }
}
