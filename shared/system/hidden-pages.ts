import type { Signal } from "../signal.ts";

/**
 * Pages for foreign code. Each has a sandbox and a session of its own, keeps nothing and has no bridge. It is refused
 * every permission, download, dialog, new window and bad certificate.
 */
export interface HiddenPages {
  open(options: HiddenPageOptions): Promise<HiddenPage>;
}

export interface HiddenPageOptions {
  /** Of the page, in CSS pixels. */
  width: number;
  height: number;
  /**
   * Asked before each request of the page, its frames and its workers, and again at each redirect; a failure refuses.
   * A refused navigation leaves the page as it is. Sockets reach only servers to which a request was allowed.
   */
  allowsRequest(request: PageRequest): boolean | Promise<boolean>;
  /** Asked with the IP address that an allowed name has resolved to, which is the one that is then connected to. */
  allowsServer?(ipAddress: string): boolean;
  /** For a page that `show` will hand to the user. Without it, the page has no window. */
  windowTitle?: string;
  /** Closes the page. */
  signal?: AbortSignal;
}

export interface PageRequest {
  address: string;
  method: string;
  /** "document" is the top frame's, "frame" any other's; "data" is what a script fetches. */
  kind: "document" | "frame" | "script" | "style" | "image" | "font" | "media" | "data" | "other";
}

/**
 * A page that runs an endless script answers nothing, so put a time limit on every call and close the page afterwards.
 * `close` works in any state, and makes every open call fail.
 */
export interface HiddenPage extends AsyncDisposable {
  /** Where the top frame is now. */
  readonly address: string;
  readonly isClosed: boolean;
  /** Also when the page has crashed or the user has closed its window. */
  readonly closed: Signal;
  /** Loads an http or https address, and resolves when the page has stopped loading. */
  load(address: string): Promise<void>;
  /** Loads a document of any size, without asking `allowsRequest` for it. */
  loadHtml(html: string): Promise<void>;
  /**
   * Evaluates one expression in the page, as after a user's gesture, and awaits it. The value travels as JSON of at most
   * 32 Mi characters. The page can forge it: check it like any outside input.
   */
  runScript(expression: string): Promise<unknown>;
  resize(width: number, height: number): Promise<void>;
  /** The size of the whole document. */
  contentSize(): Promise<{ width: number; height: number }>;
  /** Captures what is in view, or an area of the whole document, which is cut off at 16,384 pixels a side. */
  capture(area?: PageArea): Promise<PagePicture>;
  /** Brings the window of a page with a `windowTitle` to the front. */
  show(): Promise<void>;
  close(): Promise<void>;
}

export interface PageArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Of a page without a window, one pixel for each CSS pixel. */
export interface PagePicture {
  readonly width: number;
  readonly height: number;
  readonly png: Uint8Array;
  /** Four bytes a pixel: blue, green, red, alpha. */
  bitmap(): Promise<Uint8Array>;
}
