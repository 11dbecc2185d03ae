/*
 * Compares two files byte for byte, reading them only when their sizes agree.
 */
import { readFileSync, statSync } from "node:fs";

export function hasSameContent(path: string, other: string): boolean {
  return statSync(path).size === statSync(other).size && readFileSync(path).equals(readFileSync(other));
}
