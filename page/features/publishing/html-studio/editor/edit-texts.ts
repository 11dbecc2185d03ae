// Runs inside the preview, as text: it uses nothing but its parameters.
import type { SourceText } from "./source-records.ts";

export interface TextEditor {
  count(): number;
  start(): void;
  stop(): void;
  /** Only between `start` and `stop`. */
  replace(index: number, text: string): void;
}

/** Makes editable those texts of the live page that are still what the source says. */
export function createTextEditor(texts: SourceText[], changed: (index: number, text: string) => void): TextEditor {
  const byOwner = Map.groupBy(texts.keys(), (index) => texts[index]!.owner);
  const current = texts.map(({ text }) => text);
  const emptied = new WeakMap<Text, { index: number; at: number }>();
  let fields: { index: number; field: HTMLElement; restore: () => void }[] = [];

  function* liveTexts(): Generator<{ node: Text; index: number; at: number }> {
    for (const element of document.querySelectorAll<HTMLElement>("body, [data-html-studio-texts]")) {
      const waiting = [...(byOwner.get(element.dataset.htmlStudioTexts ?? "") ?? [])];
      for (const node of [...element.childNodes]) {
        if (!(node instanceof Text)) continue;
        const shown = node.data.trim();
        const position = shown ? waiting.findIndex((index) => current[index]!.trim() === shown) : -1;
        const [index] = position < 0 ? [] : waiting.splice(position, 1);
        const place = index === undefined ? emptied.get(node) : { index, at: node.data.indexOf(current[index]!) };
        if (place && place.at >= 0) yield { node, ...place };
      }
    }
  }

  /** The node stays in place, since the page's scripts may hold it. `restore` puts the text back into it. */
  function makeEditable(node: Text, index: number, at: number): (typeof fields)[number] {
    // An element of our own name matches none of the page's style rules.
    const field = document.createElement("html-studio-text");
    // "plaintext-only" would also show the line breaks and indents of the source.
    field.contentEditable = "true";
    field.spellcheck = false;
    field.textContent = current[index]!;
    const after = new Text(node.data.slice(at + field.textContent.length));
    node.data = node.data.slice(0, at);
    node.after(field, after);
    function noteText(): void {
      const typed = field.textContent ?? "";
      // The browser turns a blank at the caret into a no-break space, so that it shows.
      const text = texts[index]!.text.includes("\u00a0") ? typed : typed.replaceAll("\u00a0", " ");
      if (text === current[index]) return;
      current[index] = text;
      changed(index, text);
    }
    // An unfinished word of an input method is no text yet.
    field.addEventListener("input", (event) => (event as InputEvent).isComposing || noteText());
    field.addEventListener("compositionend", noteText);
    function restore(): void {
      if (current[index]!.trim()) emptied.delete(node);
      else emptied.set(node, { index, at });
      node.appendData(current[index]! + after.data);
      field.remove();
      after.remove();
    }
    return { index, field, restore };
  }

  return {
    count: () => fields.length || [...liveTexts()].length,
    start() {
      fields = [...liveTexts()].map(({ node, index, at }) => makeEditable(node, index, at));
    },
    stop() {
      for (const { restore } of fields.splice(0)) restore();
    },
    replace(index, text) {
      current[index] = text;
      for (const { field } of fields.filter((one) => one.index === index)) {
        field.textContent = text;
        field.scrollIntoView({ block: "nearest" });
        if (field !== document.activeElement) continue;
        getSelection()?.selectAllChildren(field);
        getSelection()?.collapseToEnd();
      }
    },
  };
}
