import { el } from "./elements.ts";

/** True while a dialog or the login gate covers the workbench, whose shortcuts then rest. */
export function isWorkbenchCovered(): boolean {
  return el.shell.inert || document.querySelector("dialog:modal:not(#command-palette)") !== null;
}
