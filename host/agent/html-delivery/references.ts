/** What a page or a stylesheet points at, in document order. */
export type Reference =
  | { kind: "file" | "stylesheet"; text: string }
  | { kind: "inline-css"; text: string }
  | { kind: "unresolved"; text: string; reason: string };
