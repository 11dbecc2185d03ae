import { createSandboxedFrame, type SandboxedFrame } from "../../../preview-frame/sandboxed-frame.ts";
import { safePreview } from "./safe-preview.ts";

// A scroll bar would narrow a phone.
const withoutScrollBar = "<style>html { scrollbar-width: none }</style>";

export interface PreviewFrame extends Pick<SandboxedFrame, "dom" | "onLeave"> {
  /** Showing the same page again changes nothing; null empties the frame. */
  show(html: string | null): void;
}

/** Shows a generated page. */
export function createPreviewFrame(title: string): PreviewFrame {
  const frame = createSandboxedFrame(title);
  let shown: string | null = null;

  function show(html: string | null): void {
    if (html === shown) return;
    shown = html;
    if (html === null) frame.clear();
    else frame.show(withoutWaiting(safePreview(html)) + withoutScrollBar);
  }

  return { dom: frame.dom, onLeave: frame.onLeave, show };
}

/** A style sheet that is slow to come would keep the whole page blank. */
const withoutWaiting = (page: string) =>
  page.replace(/<link (?=[^>]*rel="stylesheet")/gi, `<link media="print" onload="this.media='all'" `);
