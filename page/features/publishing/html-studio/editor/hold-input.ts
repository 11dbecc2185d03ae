// Runs inside the preview, as text: it uses nothing but its parameters.
import type { PressedKey } from "./protocol.ts";

/**
 * Keeps the user on this page and, while editing, keeps keys and clicks from the page's own scripts. Must run before
 * those scripts, so that its listeners come first.
 */
export function holdInput(
  isEditing: () => boolean,
  select: (target: Element, x: number, y: number) => void,
  /** Hears of keys that are meant for the window. */
  press: (key: PressedKey) => void,
): void {
  function whileEditing<Type extends keyof WindowEventMap>(
    type: Type,
    listener?: (event: WindowEventMap[Type], target: HTMLElement) => void,
  ): void {
    const hold = (event: WindowEventMap[Type]) => {
      if (!isEditing() || !(event.target instanceof Element)) return;
      event.stopImmediatePropagation();
      listener?.(event, event.target as HTMLElement);
    };
    addEventListener(type, hold, true);
  }
  function isForWindow({ key, ctrlKey, metaKey, altKey, isTrusted }: KeyboardEvent): boolean {
    // While editing, the panel also takes back what was changed, since that can be a picture.
    const isShortcut = (ctrlKey || metaKey) && !altKey && (isEditing() ? /^[skzy]$/i : /^[sk]$/i).test(key);
    return isTrusted && (isShortcut || key === "Escape");
  }
  const type = (text: string) => document.execCommand("insertText", false, text);

  for (const name of ["pointerdown", "pointerup", "mousedown", "mouseup", "dblclick", "keypress"] as const)
    whileEditing(name);
  for (const name of ["dragstart", "drop"] as const) whileEditing(name, (event) => event.preventDefault());
  whileEditing("click", (event, target) => {
    event.preventDefault();
    select(target, event.clientX, event.clientY);
  });
  whileEditing("keydown", (event, target) => {
    if (event.isComposing) return;
    if (event.key === "Enter" && target.matches("img")) {
      const { x, y, width, height } = target.getBoundingClientRect();
      select(target, x + width / 2, y + height / 2);
    } else if (event.key === "Enter" || (event.key === "Escape" && target !== document.body)) {
      target.blur();
    } else if (isForWindow(event)) {
      press(event);
    } else if (event.key === " " && target.isContentEditable && target.closest("button, summary")) {
      // There the key would press the button.
      type(" ");
    } else return;
    event.preventDefault();
  });
  whileEditing("keyup", (event) => event.key === " " && event.preventDefault());
  // Only plain text can go back into the source.
  whileEditing("beforeinput", (event) => {
    if (/^format|^history|^insert(Paragraph|LineBreak)/.test(event.inputType)) event.preventDefault();
  });
  whileEditing("paste", (event) => {
    event.preventDefault();
    type(event.clipboardData?.getData("text/plain").replace(/[\r\n]+/g, " ") ?? "");
  });

  addEventListener("keydown", (event) => {
    const isTaken = event.key === "Escape" && event.defaultPrevented;
    if (isEditing() || isTaken || !isForWindow(event)) return;
    event.preventDefault();
    press(event);
  });
  addEventListener("submit", (event) => event.preventDefault());
  addEventListener("click", (event) => {
    const link = event.target instanceof Element ? event.target.closest("a[href], area[href]") : null;
    const address = link?.getAttribute("href") ?? "";
    if (!link || event.defaultPrevented || /^javascript:/i.test(address)) return;
    event.preventDefault();
    // Resolved against the folder's address, even this would leave the page.
    if (address.startsWith("#")) location.hash = address;
  });
}
