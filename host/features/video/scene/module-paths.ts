import { posix } from "node:path";

export const MODULE_EXTENSIONS = [".tsx", ".ts"];

/** The project writer adds these beside the scene. In lower case. */
export const reservedModulePaths = new Set(["src/root.tsx", "src/index.ts"]);

/** Returns the normalised path of a module below "src", or null if the path is not one. */
export function safeModulePath(path: unknown): string | null {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  if (typeof path !== "string" || /^\/|^[a-z]:|[\\\u0000-\u001f\u007f]/i.test(path)) return null;
  const normalised = posix.normalize(path);
  const isModule = MODULE_EXTENSIONS.some((extension) => normalised.endsWith(extension));
  return normalised.startsWith("src/") && isModule ? normalised : null;
}
