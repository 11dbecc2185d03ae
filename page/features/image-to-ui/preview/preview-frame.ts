import { createSandboxedFrame, type SandboxedFrame } from "../../../preview-frame/sandboxed-frame.ts";
import { safePreview } from "./safe-preview.ts";

// The browser's own keys and menu would print, save or reload the whole window, and a scroll bar would narrow a phone.
const guard = `<style>html { scrollbar-width: none }</style><script>{
  const isCommand = (event) => (navigator.platform.startsWith("Mac") ? event.metaKey : event.ctrlKey) && !event.altKey;
  addEventListener("keydown", (event) => {
    if (/^F[157]$/.test(event.key) || (isCommand(event) && /^(?![acvxyz])[a-z]$/i.test(event.key))) event.preventDefault();
  }, true);
  addEventListener("contextmenu", (event) => event.preventDefault(), true);
}</script>`;

export interface PreviewFrame extends Pick<SandboxedFrame, "dom"> {
  /** Showing the same page again changes nothing; null empties the frame. */
  show(html: string | null): void;
}

/**
 * Shows a generated page. It lies in a frame within a frame: a page may always send its own frame elsewhere, unless the
 * policy of the document around it forbids that.
 */
export function createPreviewFrame(title: string): PreviewFrame {
  const frame = createSandboxedFrame(title);
  let shown: string | null = null;

  function show(html: string | null): void {
    if (html === shown) return;
    shown = html;
    if (html === null) frame.clear();
    else frame.show(wrap(title, withoutWaiting(safePreview(html)) + guard));
  }

  return { dom: frame.dom, show };
}

/** A style sheet that is slow to come would keep the whole page blank. */
const withoutWaiting = (page: string) =>
  page.replace(/<link (?=[^>]*rel="stylesheet")/gi, `<link media="print" onload="this.media='all'" `);

function wrap(title: string, page: string): string {
  const holder = document.implementation.createHTMLDocument(title);
  const policy = holder.createElement("meta");
  policy.httpEquiv = "Content-Security-Policy";
  policy.content = "frame-src 'none'";
  const style = holder.createElement("style");
  style.textContent = "html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0 }";
  holder.head.append(policy, style);
  const inner = holder.createElement("iframe");
  inner.title = title;
  inner.setAttribute("sandbox", "allow-scripts");
  inner.srcdoc = page;
  holder.body.append(inner);
  return `<!doctype html>${holder.documentElement.outerHTML}`;
}
