// What the panel and the editor inside the preview say to each other.

export type EditorCommand =
  | { type: "set-editing"; editing: boolean }
  /** Null brings the page's own picture back. */
  | { type: "replace-image"; imageId: string; dataUrl: string | null }
  /** The text's index in the source. */
  | { type: "replace-text"; index: number; text: string };

export type EditorReport =
  | { type: "ready"; imageCount: number; textCount: number }
  | { type: "selection"; kind: "image" | "text" | "other"; imageId: string; clientX: number; clientY: number }
  | { type: "context-hide" }
  | { type: "changed"; index: number; text: string }
  /** A key that is meant for the window. */
  | ({ type: "key" } & PressedKey);

export type PressedKey = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "shiftKey">;

/** A report as it arrives. The page's own scripts can send one too, so no member is trusted. */
export type EditorMessage = Record<string, unknown>;

export function isHtmlStudioEditorMessage(data: unknown, token: string): data is EditorMessage {
  return typeof data === "object" && data !== null && "token" in data && data.token === token;
}
