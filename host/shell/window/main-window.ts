/*
 * Opens the application's main window, follows its life and passes events and menu actions on to
 * its page. `createWindow` reads the stored place, opens the window, subscribes to its signals and
 * only then loads the page. Two fields carry the state: `window` says which window is current, and
 * `rendererReady` whether its page has reported in. Readiness falls back to false on opening, on
 * closing and when a ready page's process dies, and it decides whether a dead page is loaded
 * again.
 */
import { join } from "node:path";
import { desktopMembers } from "../../../bridge/channels/desktop.ts";
import { sessionMembers } from "../../../bridge/channels/session.ts";
import type { DesktopRuntime, DesktopWindow, RequestSender } from "../../../desktop/desktop-runtime.ts";
import type { MenuAction } from "../../../shared/window/menu-action.ts";
import { SingleFlight } from "../../core/single-flight.ts";
import { openExternalUrl } from "../open-external-url.ts";
import type { DesktopExit } from "../start/exit-intent.ts";
import { createEventFeed } from "./event-feed.ts";
import { installMacosWindowChromeBehavior } from "./macos-chrome.ts";
import { buildMainWindowOptions } from "./main-window-options.ts";
import { mainPageAddress } from "./page-files.ts";
import { answerScreenCapture } from "./screen-capture.ts";
import { createMainWindowStatePersistence, loadMainWindowState } from "./window-state.ts";

/** What others do when the window or its page changes. */
export interface MainWindowListeners {
  opened?(window: DesktopWindow): void;
  rendererReadyChanged?(ready: boolean): void;
  focusChanged?(focused: boolean): void;
  minimized?(): void;
  closing?(): void;
  /** The page that was shown no longer runs: it was reloaded or closed, or its process died. */
  pageGone?(): void;
  /** "main_window_created", "renderer_dom_ready" and "renderer_did_finish_load", for those who measure a start. */
  mark?(moment: string): void;
}

/**
 * Not the type of the same name in main-window-options.ts, which describes the window itself; this
 * one holds what the class works with.
 */
export interface MainWindowOptions {
  desktop: DesktopRuntime;
  platform: NodeJS.Platform;
  bridgeScript: string;
  userStateRoot: string;
  exit: DesktopExit;
  writeDebugLog(message: string): void;
  listeners?: MainWindowListeners;
  /** Another address for the page, such as a development server's. */
  pageAddress?: string;
}

/**
 * In milliseconds, counted from the end of `load`. Passing it has no effect but a line in the
 * debug log.
 */
const readyWithin = 6_000;

/** The one window that shows the workbench. */
export class MainWindow {
  /**
   * Undefined until the first window is open and again after it has closed. It may for a moment
   * hold a destroyed window, hence the `isDestroyed` checks before sending.
   */
  window: DesktopWindow | undefined;
  private rendererReady = false;
  private readonly opening = new SingleFlight<void>();
  private readonly options: MainWindowOptions;
  private readonly pageAddress: string;

  constructor(options: MainWindowOptions) {
    this.options = options;
    this.pageAddress = options.pageAddress ?? mainPageAddress;
  }

  /** True for the top frame of the current main window while it shows the application's own page. */
  readonly isTrusted = ({ windowId, isTopFrame, address }: RequestSender): boolean =>
    this.window !== undefined && windowId === this.window.id && isTopFrame && this.isOwnPage(address);

  /**
   * An arrow property, like its neighbours, so that it can be handed on as a bare callback without
   * losing `this`.
   */
  readonly markRendererReady = (): void => this.setRendererReady(true);

  /** Pushes to the page; returns false without a window, when there is nobody to hear it. */
  readonly sendToPage = (channel: string, payload: unknown): boolean => {
    if (!this.window || this.window.isDestroyed) return false;
    // The promise isn't awaited, so `true` means that the message was handed over, not that the
    // page has dealt with it.
    void this.window.send(channel, payload);
    return true;
  };

  /**
   * Awaits the send, unlike `sendToPage`, because the feed counts an event as under way until this
   * promise settles. Without a window the promise fulfils at once: the event is dropped and the
   * feed moves on.
   */
  readonly sendRuntimeEvent = createEventFeed(async (event) => {
    if (!this.window?.isDestroyed) await this.window?.send(sessionMembers.onRuntimeEvent.channel, event);
  });

  readonly sendMenuAction = (action: MenuAction): boolean =>
    this.sendToPage(desktopMembers.onMenuAction.channel, action);

  /** Asked again while the window is opening, as by a double click on the dock, it opens no second one. */
  createWindow(): Promise<void> {
    return this.opening.run(undefined, () => this.openWindow());
  }

  private async openWindow(): Promise<void> {
    const { desktop, platform, userStateRoot, writeDebugLog, listeners } = this.options;
    this.setRendererReady(false);
    const options = buildMainWindowOptions(platform, {
      resourcesFolder: desktop.application.folders.resources,
      bridgeScript: this.options.bridgeScript,
      dark: desktop.appearance.dark,
    });
    const file = join(userStateRoot, "main-window-state.json");
    const { minWidth, minHeight } = options;
    // A function, since displays can come and go between this start and a later save.
    const displays = () => desktop.windows.workAreas();
    const stored = loadMainWindowState(file, displays(), minWidth, minHeight, (error) =>
      writeDebugLog(`Main window state restore failed: ${error}`),
    );
    // The stored bounds are spread after the defaults, so they replace width and height and add a
    // position; with nothing stored, the window opens at 1560 by 980.
    const window = await desktop.windows.open({
      ...options,
      ...stored?.bounds,
      mayNavigate: (address) => this.isOwnPage(address),
      onOutsideAddress: (address) => void openExternalUrl(desktop.system, address),
    });
    // Set before the page loads, because `isTrusted` refuses every request while no window is
    // known here.
    this.window = window;
    const persistence = createMainWindowStatePersistence({
      file,
      window,
      displays,
      minWidth,
      minHeight,
      report: (error) => writeDebugLog(`Main window state persistence failed: ${error}`),
    });
    listeners?.opened?.(window);
    listeners?.mark?.("main_window_created");
    if (desktop.windows.controlsOverPage) {
      installMacosWindowChromeBehavior(platform, window, (error) =>
        writeDebugLog(`macOS fullscreen chrome behavior failed: ${error}`),
      );
    }
    // The stored bounds are those of the normal state, so the mode is applied separately, once the
    // window has opened with them.
    if (stored && stored.mode !== "normal") window.setMode(stored.mode);
    this.followWindow(window, () => persistence.dispose());
    this.followPage(window);
    answerScreenCapture(desktop.screenCapture, writeDebugLog);
    // Comes after all subscriptions; otherwise the first document's signals, or an early death of
    // its process, could pass unheard.
    await window.load(this.pageAddress);
    // `unref` keeps this timer from holding the process open, and the comparison passes over a
    // window that has closed or been replaced meanwhile.
    setTimeout(() => {
      if (this.window === window && !this.rendererReady) {
        writeDebugLog("Renderer ready signal was not received within timeout window.");
      }
    }, readyWithin).unref();
  }

  private followWindow(window: DesktopWindow, disposePersistence: () => void): void {
    const { listeners, exit } = this.options;
    // Returns the handler itself, so that whatever the signal carries isn't mistaken for the focus
    // value.
    const focusChanged = (focused: boolean) => () => listeners?.focusChanged?.(focused);
    window.focused.on(focusChanged(true));
    window.restored.on(focusChanged(true));
    window.blurred.on(focusChanged(false));
    window.minimized.on(() => listeners?.minimized?.());
    window.minimized.on(focusChanged(false));
    // Changes the exit object that the caller handed in, so everyone who holds it sees the new
    // intent.
    window.sessionEnding.on(() => {
      exit.intent = "system-shutdown";
    });
    window.closing.on(() => listeners?.closing?.());
    window.closed.on(() => {
      disposePersistence();
      // Persistence belongs to this window and ends in any case, but a late `closed` from an older
      // window must not clear the state of its successor.
      if (this.window !== window) return;
      this.setRendererReady(false);
      this.window = undefined;
    });
  }

  private followPage(window: DesktopWindow): void {
    const { writeDebugLog, listeners } = this.options;
    // A ready document counts too, since it takes the place of the one before. `pageGone` is
    // therefore also called for the very first document, when nothing was shown yet.
    for (const signal of [window.documentReady, window.processGone, window.closed])
      signal.on(() => listeners?.pageGone?.());
    window.documentReady.on(() => listeners?.mark?.("renderer_dom_ready"));
    window.finishedLoading.on(() => {
      listeners?.mark?.("renderer_did_finish_load");
      writeDebugLog("Renderer did-finish-load fired.");
      // `typeof` doesn't throw on an undeclared name, so a page without the bridge answers
      // "undefined" instead of failing the probe.
      window.runScript("JSON.stringify({ bridge: typeof corvantaApi, address: location.href })").then(
        (answer) => writeDebugLog(`Renderer bridge probe: ${answer}`),
        (error) => writeDebugLog(`Renderer bridge probe failed: ${error}`),
      );
    });
    window.consoleMessage.on(({ level, message }) => writeDebugLog(`Renderer console[level=${level}]: ${message}`));
    window.failedLoading.on(({ code, description, address }) =>
      writeDebugLog(`Renderer did-fail-load: code=${code} desc=${description} url=${address}`),
    );
    window.processGone.on((reason) => {
      writeDebugLog(`Renderer process gone: ${reason}`);
      // A page that dies before it is ready would do so for ever.
      if (!this.rendererReady) return;
      // Must come before the load: if the new page dies as well before it reports ready, the check
      // above ends the matter instead of starting another round.
      this.setRendererReady(false);
      void window.load(this.pageAddress);
    });
  }

  /**
   * Tells the listener on every call, even when the value stays the same, as on the first opening,
   * where false follows false.
   */
  private setRendererReady(ready: boolean): void {
    this.rendererReady = ready;
    this.options.listeners?.rendererReadyChanged?.(ready);
  }

  /**
   * Cuts off query and fragment, then compares exactly: index.html?a=1#b counts as index.html. A
   * `pageAddress` from the options must therefore have neither, or no page would count as the
   * application's own.
   */
  private isOwnPage(address: string): boolean {
    return address.split(/[?#]/)[0] === this.pageAddress;
  }
}
