type EditingCommand = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";

/** Acts on the focus and the selection, as the keys of the same commands do. */
export async function runEditingCommand(command: EditingCommand): Promise<void> {
  if (document.execCommand(command) || command !== "paste") return;
  // Some runtimes keep this command to the user's own keys.
  document.execCommand("insertText", false, await navigator.clipboard.readText());
}
