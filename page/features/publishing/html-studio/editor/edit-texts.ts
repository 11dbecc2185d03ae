// Runs inside the preview, as text: it uses nothing but its parameters.
import type { SourceText } from "./source-records.ts";

export interface TextEditor {
  count(): number;
  start(): void;
  stop(): void;
}

/** Makes editable those texts of the live page that are still what the source says. `changes` is filled as the user types. */
export function createTextEditor(texts: SourceText[], changes: Map<number, string>, changed: () => void): TextEditor {
  const byOwner = Map.groupBy(texts.keys(), (index) => texts[index]!.owner);
  const currentText = (index: number) => changes.get(index) ?? texts[index]!.text;
  const emptied = new WeakMap<Text, { index: number; at: number }>();
  let restores: (() => void)[] = [];

  function* liveTexts(): Generator<{ node: Text; index: number; at: number }> {
    for (const element of document.querySelectorAll<HTMLElement>("body, [data-html-studio-texts]")) {
      const waiting = [...(byOwner.get(element.dataset.htmlStudioTexts ?? "") ?? [])];
      for (const node of [...element.childNodes]) {
        if (!(node instanceof Text)) continue;
        const shown = node.data.trim();
        const position = shown ? waiting.findIndex((index) => currentText(index).trim() === shown) : -1;
        const [index] = position < 0 ? [] : waiting.splice(position, 1);
        const place = index === undefined ? emptied.get(node) : { index, at: node.data.indexOf(currentText(index)) };
        if (place && place.at >= 0) yield { node, ...place };
      }
    }
  }

  /** The node stays in place, since the page's scripts may hold it. Returns the function that puts the text back into it. */
  function makeEditable(node: Text, index: number, at: number): () => void {
    // An element of our own name matches none of the page's style rules.
    const field = document.createElement("html-studio-text");
    // "plaintext-only" would also show the line breaks and indents of the source.
    field.contentEditable = "true";
    field.spellcheck = false;
    field.textContent = currentText(index);
    const after = new Text(node.data.slice(at + field.textContent.length));
    node.data = node.data.slice(0, at);
    node.after(field, after);
    field.addEventListener("input", () => {
      const typed = field.textContent ?? "";
      // The browser turns a blank at the caret into a no-break space, so that it shows.
      const text = texts[index]!.text.includes("\u00a0") ? typed : typed.replaceAll("\u00a0", " ");
      if (text === texts[index]!.text) changes.delete(index);
      else changes.set(index, text);
      changed();
    });
    return () => {
      if (currentText(index).trim()) emptied.delete(node);
      else emptied.set(node, { index, at });
      node.appendData(currentText(index) + after.data);
      field.remove();
      after.remove();
    };
  }

  return {
    count: () => restores.length || [...liveTexts()].length,
    start() {
      restores = [...liveTexts()].map(({ node, index, at }) => makeEditable(node, index, at));
    },
    stop() {
      for (const restore of restores.splice(0)) restore();
    },
  };
}
