// Runs inside the preview, as text: it uses nothing but its parameters.
import type { createTextEditor } from "./edit-texts.ts";
import type { holdInput } from "./hold-input.ts";
import type { EditorCommand, EditorReport } from "./protocol.ts";
import type { applySplices, splicesFor } from "./serialize.ts";
import type { NumberedSource, SourceChanges } from "./source-records.ts";

export interface EditorSetup {
  token: string;
  numbered: NumberedSource;
  /** In force while editing. */
  style: string;
  messages: { pictureGone: string };
}

export interface EditorFunctions {
  applySplices: typeof applySplices;
  splicesFor: typeof splicesFor;
  createTextEditor: typeof createTextEditor;
  holdInput: typeof holdInput;
}

export function runEditor({ token, numbered, style, messages }: EditorSetup, use: EditorFunctions): void {
  // A script of the page may declare a `parent` of its own.
  const panel = parent;
  const report = (message: EditorReport) => panel.postMessage({ ...message, token }, "*");
  const changes: SourceChanges = { texts: new Map(), pictures: new Map() };
  const texts = use.createTextEditor(numbered.texts, changes.texts, () => report({ type: "changed" }));
  const sheet = Object.assign(document.createElement("style"), { textContent: style });
  const pictureSelector = "img[data-html-studio-image]";
  const pictures = () => [...document.querySelectorAll<HTMLImageElement>(pictureSelector)];
  let editing = false;

  function setEditing(wanted: boolean): void {
    if (wanted === editing) return;
    editing = wanted;
    if (editing) {
      document.head.append(sheet);
      texts.start();
      for (const picture of pictures()) picture.tabIndex = 0;
    } else {
      sheet.remove();
      texts.stop();
      for (const picture of pictures()) picture.removeAttribute("tabindex");
    }
  }

  function select(target: Element, clientX: number, clientY: number): void {
    const isText = target.matches("html-studio-text");
    // Pictures often lie under a veil or a link's layer.
    const hit = isText ? [] : [target, ...document.elementsFromPoint(clientX, clientY)];
    const picture = hit.find((element) => element.matches(pictureSelector)) as HTMLElement | undefined;
    picture?.focus({ preventScroll: true });
    const kind = picture ? "image" : isText ? "text" : "other";
    report({ type: "selection", kind, imageId: picture?.dataset.htmlStudioImage ?? "", clientX, clientY });
  }

  function replacePicture(imageId: string, dataUrl: string): EditorReport {
    // A slide show may have cloned it.
    const copies = pictures().filter((picture) => picture.dataset.htmlStudioImage === imageId);
    if (copies.length === 0) return { type: "error", message: messages.pictureGone };
    for (const picture of copies) {
      for (const source of picture.closest("picture")?.querySelectorAll("source") ?? []) source.remove();
      for (const name of ["srcset", "sizes", "data-srcset"]) picture.removeAttribute(name);
      if (picture.dataset.src) picture.dataset.src = dataUrl;
      picture.src = dataUrl;
    }
    changes.pictures.set(Number(imageId), dataUrl);
    return { type: "changed" };
  }

  function obey(command: EditorCommand): void {
    if (command.type === "set-editing") setEditing(command.editing);
    else if (command.type === "replace-image") report(replacePicture(command.imageId, command.dataUrl));
    else {
      const html = use.applySplices(command.source, use.splicesFor(numbered, changes));
      report({ type: "serialized", html, texts: [...changes.texts], pictures: [...changes.pictures] });
    }
  }

  use.holdInput(() => editing, select);
  addEventListener("message", (event) => {
    if (event.source !== panel || event.data?.token !== token) return;
    event.stopImmediatePropagation();
    obey(event.data);
  });
  addEventListener("scroll", () => editing && report({ type: "context-hide" }), { capture: true, passive: true });
  // Again after the load, when the page's scripts have replaced what they replace.
  for (const type of ["DOMContentLoaded", "load"]) {
    addEventListener(type, () => report({ type: "ready", imageCount: pictures().length, textCount: texts.count() }));
  }
  document.currentScript?.remove();
}
