import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { isTextFile, LAYOUT, projectFileMap, projectPathKey, STYLE_SHEET } from "./path-key.ts";

/** Declares the web fonts of a site that has any. The host writes it. */
export const FONT_SHEET = "src/app/fonts.css";

/** Without the import, the fonts would lie in the project unused. */
export function importFontSheet(files: GeneratedFile[], projectDirectory: string): void {
  const byKey = projectFileMap(files, projectDirectory);
  const styles = byKey.get(STYLE_SHEET);
  if (!byKey.has(projectPathKey(FONT_SHEET)) || !styles || !isTextFile(styles.file)) return;
  const imports = [styles.file.content, byKey.get(LAYOUT)?.file.content ?? ""];
  if (imports.some((text) => text.includes("/fonts.css"))) return;
  files[styles.index] = { ...styles.file, content: `@import "./fonts.css";\n${styles.file.content}` };
}
