// The browser shows its window before the host has read anything. The runtime remembers how the window looked last, so
// that it opens in its place and colour instead of flashing and jumping.
import { readFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { z } from "zod";

export const WindowLook = z.object({
  x: z.int().optional(),
  y: z.int().optional(),
  width: z.int().positive(),
  height: z.int().positive(),
  /** A CSS colour. */
  background: z.string().regex(/^[\w\s#(),./%-]+$/),
  /** The page was dark on a light desktop, so the browser's own light window would flash before it. */
  isDarkerThanDesktop: z.boolean(),
});
export type WindowLook = z.infer<typeof WindowLook>;

const firstLook: WindowLook = { width: 1560, height: 980, background: "#181d20", isDarkerThanDesktop: false };

export function readWindowLook(file: string): WindowLook {
  try {
    return WindowLook.parse(JSON.parse(readFileSync(file, "utf8")));
  } catch {
    // There was no earlier start, or its file is torn.
    return firstLook;
  }
}

export function rememberWindowLook(file: string, look: WindowLook): void {
  writeFile(file, JSON.stringify(look)).catch((error) => console.warn("The window's look was not stored:", error));
}
