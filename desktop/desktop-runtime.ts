// What the application asks of the desktop it runs on. A runtime implements this interface; only `host/shell` sees it.

import type { Signal } from "../shared/signal.ts";
import type { OpenDialogOptions, QuestionDialogOptions, SaveDialogOptions } from "../shared/system/dialogs.ts";
import type { ApplicationFolders } from "../shared/system/folders.ts";
import type { HiddenPages } from "../shared/system/hidden-pages.ts";
import type { MediaAccess } from "../shared/system/media-access.ts";
import type { Notifications } from "../shared/system/notifications.ts";
import type { SecureStorage } from "../shared/system/secure-storage.ts";

export interface DesktopRuntime {
  readonly application: Application;
  readonly windows: Windows;
  readonly hiddenPages: HiddenPages;
  readonly requests: RequestChannels;
  readonly schemes: Schemes;
  readonly dialogs: Dialogs;
  readonly clipboard: Clipboard;
  readonly secureStorage: SecureStorage;
  readonly notifications: Notifications;
  readonly system: SystemPrograms;
  readonly appearance: Appearance;
  readonly power: Power;
  readonly menus: Menus;
  readonly screenCapture: ScreenCapture;
  readonly mediaAccess: MediaAccess;
  readonly responseHeaders: ResponseHeaders;
  /** Only a packaged application has one: a checkout never installs over itself. */
  readonly installer?: Installer;
}

export interface Application {
  readonly version: string;
  readonly packaged: boolean;
  /** The language of the desktop, such as "zh-CN". */
  readonly locale: string;
  readonly versions: { readonly runtime: string; readonly browser: string; readonly script: string };
  readonly folders: ApplicationFolders;
  /** The arguments of a later start, which has ended in favour of this one. */
  readonly secondStart: Signal<readonly string[]>;
  /** The user asked for the application again while it has no window. */
  readonly activated: Signal;
  /** Handlers run to their end, in the order in which they joined, before the process ends. */
  readonly beforeQuit: Signal;
  readonly allWindowsClosed: Signal;
  /**
   * True for the first start on this data. Any other start hands over its arguments, gets false and has to end
   * without reading or writing anything.
   */
  claimSingleInstance(): Promise<boolean>;
  /** Windows, displays and colours can be asked for from here on; schemes have to be registered before. */
  whenReady(): Promise<void>;
  /**
   * While a guard is set, the user's wish to quit or to close the main window takes effect only if the guard returns
   * true. Neither `quit` nor the end of the user's session asks it.
   */
  guardQuit(mayQuit: (() => Promise<boolean>) | null): void;
  quit(): void;
}

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type WindowMode = "normal" | "maximized" | "fullscreen";

export interface Windows {
  /** The usable area of every display, in the desktop's order; known once the application is ready. */
  workAreas(): readonly Bounds[];
  /** Whether the desktop draws the window controls over the page, which then has to leave them room. */
  readonly controlsOverPage: boolean;
  open(options: WindowOptions): Promise<DesktopWindow>;
}

export interface WindowOptions {
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  x?: number;
  y?: number;
  backgroundColor: string;
  /** The picture that stands for the window in the desktop's lists. */
  icon: string;
  titleBar: TitleBar;
  /** Keeps the menu bar out of sight; its shortcuts still work. */
  hideMenuBar: boolean;
  /** Runs in the window's page before the page's own scripts. */
  bridgeScript: string;
  /** Asked before the page's top frame leaves its address. */
  mayNavigate(address: string): boolean;
  /** The page asked for a window of its own, or to leave for an address it may not go to. */
  onOutsideAddress(address: string): void;
}

/** The title bar is hidden; its controls stand over the page, either inset or in a strip with colours of its own. */
export type TitleBar =
  { style: "inset"; x: number; y: number } | { style: "overlay"; color: string; symbolColor: string; height: number };

export interface DesktopWindow {
  readonly id: number;
  readonly resized: Signal;
  readonly moved: Signal;
  readonly modeChanged: Signal<WindowMode>;
  readonly focused: Signal;
  readonly blurred: Signal;
  readonly minimized: Signal;
  readonly restored: Signal;
  /** The window is about to go; its state can still be read. */
  readonly closing: Signal;
  readonly closed: Signal;
  /** The desktop is ending the user's session. */
  readonly sessionEnding: Signal;
  readonly documentReady: Signal;
  readonly finishedLoading: Signal;
  /** Any frame of the page has finished loading. */
  readonly frameLoaded: Signal;
  readonly failedLoading: Signal<{ code: string; description: string; address: string }>;
  readonly consoleMessage: Signal<{ level: string; message: string }>;
  /**
   * The page's process has died; the page can be loaded again. When only that of a frame dies, the frame's element gets
   * a "crash" event instead.
   */
  readonly processGone: Signal<string>;
  readonly isDestroyed: boolean;
  readonly isMinimized: boolean;
  readonly isFocused: boolean;
  readonly isVisible: boolean;
  readonly mode: WindowMode;
  /** Where the window stands when it is neither maximized nor full screen. */
  readonly normalBounds: Bounds;
  load(address: string): Promise<void>;
  setMode(mode: WindowMode): void;
  hide(): void;
  /** Shows the window without giving it the focus. */
  show(): void;
  /** Restores the window first if it is minimized. */
  focus(): void;
  /** On Windows, lays a picture (a data URL) over the taskbar button; null removes it. */
  setOverlayIcon(picture: string | null, description: string): void;
  close(): void;
  /** Delivers a message to the page, in call order, and tells when that has dealt with it; fails when the window is gone. */
  send(channel: string, payload: unknown): Promise<void>;
  runScript(script: string): Promise<unknown>;
  insertStyles(css: string): Promise<void>;
  /** The frames that lie directly in the page at the moment. */
  childFrames(): ChildFrame[];
}

export interface ChildFrame {
  readonly name: string;
  readonly address: string;
  runScript(script: string): Promise<unknown>;
}

export interface RequestSender {
  readonly windowId: number;
  readonly isTopFrame: boolean;
  /** The address of the asking frame. */
  readonly address: string;
}

export interface RequestChannels {
  /** Answers the requests of a channel. A failure reaches the page with the error's name and message alone. */
  handle(channel: string, handler: (sender: RequestSender, ...args: unknown[]) => unknown): void;
  /** Hears the one-way messages of a channel. */
  listen(channel: string, listener: (sender: RequestSender, ...args: unknown[]) => void): void;
}

export interface Schemes {
  /** Answers what pages ask for under `scheme://…`: they may fetch it and play it as media, like a secure web address. */
  register(scheme: string, respond: (request: Request) => Promise<Response> | Response): void;
  /** Answers what pages ask of a web origin in place of its server. */
  serveOrigin(origin: string, respond: (request: Request) => Promise<Response> | Response): void;
}

export interface Dialogs {
  /** The chosen paths; none when the user cancelled. */
  open(options: OpenDialogOptions, parent?: DesktopWindow): Promise<string[]>;
  save(options: SaveDialogOptions, parent?: DesktopWindow): Promise<string | undefined>;
  /** The index of the pressed button. */
  ask(options: QuestionDialogOptions, parent?: DesktopWindow): Promise<number>;
}

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** The names of the formats that it holds, in its own order. */
  formats(): Promise<string[]>;
  readBytes(format: string): Promise<Uint8Array>;
  /** Its picture as PNG, if it holds one. */
  readImage(): Promise<Uint8Array | undefined>;
}

export interface SystemPrograms {
  /** Opens a web address in the user's browser; false when the desktop could not. */
  openAddress(address: string): Promise<boolean>;
  /** Opens a file or folder with the desktop's own choice of program; returns the error text, empty on success. */
  openPath(path: string): Promise<string>;
  /** Shows an item selected in the file manager. */
  revealPath(path: string): Promise<boolean>;
}

export interface Appearance {
  readonly dark: boolean;
  readonly highContrast: boolean;
  readonly changed: Signal<boolean>;
}

/** Replaces the application by a downloaded release, whose maker's signature it checks. */
export interface Installer {
  readonly prepared: Signal;
  readonly failed: Signal<Error>;
  /** On macOS a release has to be prepared before it can be installed. */
  prepare(file: string): void;
  /** Quits in order, as `Application.quit` does, and then installs. */
  quitAndInstall(file: string, options: { silent: boolean; restart: boolean }): void;
}

export interface Power {
  readonly resumed: Signal;
}

export type MenuItem =
  | { kind: "separator" }
  /** An item of the desktop's own, with its own label and behaviour. */
  | { kind: "system"; role: string; label?: string }
  | { kind: "action"; label: string; shortcut?: string; disabled?: boolean; run(): void };

export interface Menu {
  label: string;
  items: readonly MenuItem[];
}

export interface Menus {
  /**
   * Has to be set before a window opens. Beside this menu, the desktop shows one of its own only in text fields, to cut,
   * copy, paste and select all.
   */
  setApplicationMenu(menus: readonly Menu[]): void;
}

export interface ScreenSource {
  readonly id: string;
  readonly name: string;
}

/** Recording the screen with the system's sound, as meetings do. */
export interface ScreenCapture {
  listScreens(): Promise<ScreenSource[]>;
  /** Answers a page's wish to capture without asking the user again; none refuses it. */
  answerRequests(choose: () => Promise<ScreenSource | undefined>): void;
}

export interface ResponseHeaders {
  /** Lets the cookies of outside sites be rewritten, for those that are shown in frames of a page. */
  rewriteCookies(addressPatterns: readonly string[], rewrite: (cookie: string) => string): void;
}
