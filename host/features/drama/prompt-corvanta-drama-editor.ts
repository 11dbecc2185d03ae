// Loaded when the first film is handed to the editor.

export { advanceDramaEditor } from "./editor/advance.ts";
