// What the panel and the editor inside the preview say to each other.

export type EditorCommand =
  | { type: "set-editing"; editing: boolean }
  | { type: "replace-image"; imageId: string; dataUrl: string; fileName: string }
  /** The page's source, which may be too long to be part of the editor's script. */
  | { type: "serialize"; source: string };

export type EditorReport =
  | { type: "ready"; imageCount: number; textCount: number }
  | { type: "selection"; kind: "image" | "text" | "other"; imageId: string; clientX: number; clientY: number }
  | { type: "context-hide" }
  | { type: "changed" }
  /** The changes are pairs of an index among the source's texts or pictures, and what stands there now. */
  | { type: "serialized"; html: string; texts: [number, string][]; pictures: [number, string][] }
  | { type: "error"; message?: string };

/** A report as it arrives. The page's own scripts can send one too, so no member is trusted. */
export type EditorMessage = Record<string, unknown>;

export function isHtmlStudioEditorMessage(data: unknown, token: string): data is EditorMessage {
  return typeof data === "object" && data !== null && "token" in data && data.token === token;
}
