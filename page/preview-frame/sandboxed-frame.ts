import { createSignal } from "../../shared/signal.ts";
import "./sandboxed-frame.css";

/** It tried to go to another address, which its surroundings forbid, or its process died, as by filling the memory. */
export type LeaveCause = "navigated" | "crashed";

/** Shows foreign HTML with its scripts running, without an origin and out of reach of the bridge. */
export interface SandboxedFrame {
  /** Give it a size; the document fills it. Moving it in the page counts as leaving. */
  readonly dom: HTMLElement;
  /** Loads a document into a new window. Nothing more is heard of the one before. */
  show(html: string): void;
  clear(): void;
  /** Called when the document has loaded, with its pictures and scripts. One that hangs never does: set a time limit. */
  onLoad(listener: () => void): () => void;
  /** Called when the document can't be shown any more. It is cleared. */
  onLeave(listener: (cause: LeaveCause) => void): () => void;
  /** Called with what the document posts to its parent. That is foreign input: check it. */
  onMessage(listener: (data: unknown) => void): () => void;
  /** Returns false if no document is shown. */
  post(message: unknown): boolean;
}

// One folder up from this source file, and from the built scripts too. Written into the call, the bundler would rewrite it.
const framePath = "../preview-frame.html";
const framePage = new URL(framePath, import.meta.url);

/**
 * Stands around the document's own frame. A document may always send its frame elsewhere, also to a service on this
 * machine, unless the page around it forbids that, and the main page has to let some frames through.
 */
const surroundings = `<!doctype html>
  <meta http-equiv="Content-Security-Policy" content="frame-src 'self'">
  <style>html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; overflow: hidden }</style>`;

/** `title` names the frame for assistive technology. */
export function createSandboxedFrame(title: string): SandboxedFrame {
  const dom = Object.assign(document.createElement("div"), { className: "sandboxed-frame" });
  const loaded = createSignal();
  const left = createSignal<LeaveCause>();
  const messages = createSignal<unknown>();
  let shown: { outer: HTMLIFrameElement; frame: HTMLIFrameElement; listening: AbortController } | undefined;

  function show(html: string): void {
    clear();
    const previewTicket = crypto.randomUUID();
    const outer = Object.assign(document.createElement("iframe"), { title, srcdoc: surroundings });
    const frame = Object.assign(document.createElement("iframe"), { title, referrerPolicy: "no-referrer" });
    // Never "allow-same-origin": the document would reach the bridge through its parent.
    frame.sandbox.add("allow-scripts", "allow-forms");
    frame.src = `${framePage}?${previewTicket}`;
    const listening = new AbortController();
    let isHandedOver = false;
    shown = { outer, frame, listening };

    function receive({ source, data }: MessageEvent): void {
      if (!source || source !== frame.contentWindow) return;
      if (data?.previewTicket !== previewTicket) messages.emit(data);
      else if (data.stage !== "waiting") loaded.emit();
      // The frame's own page asks first. The document can ask too, since it knows the ticket, but what its holder has put
      // into its text is not for its scripts.
      else if (!isHandedOver) isHandedOver = post({ previewTicket, html });
    }
    addEventListener("message", receive, { signal: listening.signal });
    function leave(cause: LeaveCause): void {
      clear();
      left.emit(cause);
    }
    outer.addEventListener("load", () => {
      // It loads again when it has moved in the page.
      if (frame.parentNode) return leave("navigated");
      outer.contentDocument!.body.append(frame);
    });
    // The first load is the frame's own page, and the second the document.
    let loads = 0;
    frame.addEventListener("load", () => {
      if (++loads > 2) leave("navigated");
    });
    // The desktop sends it.
    frame.addEventListener("crash", () => leave("crashed"));
    dom.append(outer);
  }

  function clear(): void {
    shown?.listening.abort();
    shown?.outer.remove();
    shown = undefined;
  }

  function post(message: unknown): boolean {
    const target = shown?.frame.contentWindow;
    // A window without an origin can't be named.
    target?.postMessage(message, "*");
    return Boolean(target);
  }

  return { dom, show, clear, post, onLoad: loaded.on, onLeave: left.on, onMessage: messages.on };
}
