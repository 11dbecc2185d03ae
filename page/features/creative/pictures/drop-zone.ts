import { html, type TemplateResult } from "lit-html";

export interface DropZone {
  id: string;
  /** For assistive technology. */
  label: string;
  hasSource?: boolean;
  content: unknown;
  take(files: File[]): void;
  /** Opens the file picker. */
  pick(): void;
}

/** A place that takes a picture: dropped on it, or picked after a click, Enter or Space. */
export function dropZone({ id, label, hasSource, content, take, pick }: DropZone): TemplateResult {
  const pressKey = (event: KeyboardEvent) => {
    if ((event.key !== "Enter" && event.key !== " ") || event.isComposing || event.target !== event.currentTarget)
      return;
    event.preventDefault();
    pick();
  };
  const drop = dropHandlers(take);
  return html`<div
    id=${id}
    class="picture-drop ${hasSource ? "has-source" : ""}"
    role="button"
    tabindex="0"
    aria-label=${label}
    @click=${pick}
    @keydown=${pressKey}
    @dragover=${drop.over}
    @dragleave=${drop.leave}
    @drop=${drop.drop}
  >
    ${content}
  </div>`;
}

/** For any element that takes dropped files. It has the class "is-dragover" while they are above it. */
export function dropHandlers(take: (files: File[]) => void) {
  const mark = (event: Event, isOver: boolean) =>
    (event.currentTarget as Element).classList.toggle("is-dragover", isOver);
  return {
    over(event: DragEvent) {
      event.preventDefault();
      event.stopPropagation();
      mark(event, true);
    },
    leave(event: DragEvent) {
      // It also leaves the element for each of its children.
      const isInside = (event.currentTarget as Element).contains(event.relatedTarget as Node | null);
      if (!isInside) mark(event, false);
    },
    drop(event: DragEvent) {
      event.preventDefault();
      event.stopPropagation();
      mark(event, false);
      take([...(event.dataTransfer?.files ?? [])]);
    },
  };
}

/** The hidden control behind a drop zone. The same file can be picked twice in a row. */
export function filePicker(id: string, accept: string, take: (files: File[]) => void): HTMLInputElement {
  const picker = Object.assign(document.createElement("input"), { id, type: "file", accept, hidden: true });
  picker.addEventListener("change", () => {
    const files = [...(picker.files ?? [])];
    picker.value = "";
    take(files);
  });
  return picker;
}
