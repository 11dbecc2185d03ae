/** What a page or a stylesheet points at, in document order. */
export type Reference =
  | { kind: "file" | "stylesheet"; text: string }
  | { kind: "inline-css"; text: string }
  /** The page is whole without it: a link, or the address of a picture that a script loads later. */
  | { kind: "link"; text: string }
  | { kind: "program"; text: string }
  | { kind: "unresolved"; text: string; reason: string };
