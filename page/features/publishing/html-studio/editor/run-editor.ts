// Runs inside the preview, as text: it uses nothing but its parameters.
import type { createTextEditor } from "./edit-texts.ts";
import type { holdInput } from "./hold-input.ts";
import type { EditorCommand, EditorReport } from "./protocol.ts";
import type { SourceText } from "./source-records.ts";

export interface EditorSetup {
  token: string;
  sourceTexts: SourceText[];
  /** In force while editing. */
  style: string;
}

export interface EditorFunctions {
  createTextEditor: typeof createTextEditor;
  holdInput: typeof holdInput;
}

export function runEditor({ token, sourceTexts, style }: EditorSetup, use: EditorFunctions): void {
  // A script of the page may declare a `parent` of its own.
  const panel = parent;
  // By passing any key off as another, a script could save the page, which may run a build.
  for (const name of ["key", "ctrlKey", "metaKey"])
    Object.defineProperty(KeyboardEvent.prototype, name, { configurable: false });
  const report = (message: EditorReport) => panel.postMessage({ ...message, token }, "*");
  const texts = use.createTextEditor(sourceTexts, (index, text) => report({ type: "changed", index, text }));
  const sheet = Object.assign(document.createElement("style"), { textContent: style });
  const pictureSelector = "img[data-html-studio-image]";
  const pictures = () => [...document.querySelectorAll<HTMLImageElement>(pictureSelector)];
  const addressNames = ["src", "data-src", "srcset", "sizes", "data-srcset"];
  /** The addresses that the page has given to a picture, for the way back. */
  const ownAddresses = new WeakMap<Element, (string | null)[]>();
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

  function isInSight(picture: Element): boolean {
    const { top, right, bottom, left } = picture.getBoundingClientRect();
    return bottom > 0 && right > 0 && top < innerHeight && left < innerWidth;
  }

  function replacePicture(imageId: string, dataUrl: string | null): void {
    // A slide show may have cloned it.
    const clones = pictures().filter(({ dataset }) => dataset.htmlStudioImage === imageId);
    // Scrolling to another slide would move the slides themselves.
    if (!clones.some(isInSight)) clones[0]?.scrollIntoView({ block: "nearest" });
    for (const picture of clones) {
      // Without an address, a <source> counts for nothing.
      for (const element of [picture, ...(picture.closest("picture")?.querySelectorAll("source") ?? [])]) {
        const own = ownAddresses.get(element) ?? addressNames.map((name) => element.getAttribute(name));
        ownAddresses.set(element, own);
        for (const [at, name] of addressNames.entries()) {
          const takesNew = element === picture && (name === "src" || (name === "data-src" && own[at] !== null));
          const address = dataUrl === null ? own[at]! : takesNew ? dataUrl : null;
          if (address === null) element.removeAttribute(name);
          else element.setAttribute(name, address);
        }
      }
    }
  }

  function obey(command: EditorCommand): void {
    if (command.type === "set-editing") setEditing(command.editing);
    else if (command.type === "replace-image") replacePicture(command.imageId, command.dataUrl);
    else texts.replace(command.index, command.text);
  }

  use.holdInput(
    () => editing,
    select,
    ({ key, ctrlKey, metaKey, shiftKey }) => report({ type: "key", key, ctrlKey, metaKey, shiftKey }),
  );
  addEventListener("message", ({ source, data }) => {
    if (source === panel && data?.editorCommand) obey(data.editorCommand);
  });
  addEventListener("scroll", () => editing && report({ type: "context-hide" }), { capture: true, passive: true });
  // Again after the load, when the page's scripts have replaced what they replace.
  for (const type of ["DOMContentLoaded", "load"]) {
    addEventListener(type, () => report({ type: "ready", imageCount: pictures().length, textCount: texts.count() }));
  }
  document.currentScript?.remove();
}
