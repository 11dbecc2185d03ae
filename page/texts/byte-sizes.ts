/*
 * Words a byte count for the reader, with digits in the current language's format.
 */
import { currentLanguage } from "./texts.ts";

const units = ["B", "KB", "MB", "GB"];

export function formatBytes(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return "0 B";
  // Clamped at both ends: 0.5 stays in B and 5000 GB stays in GB. 1536 gives power 1, hence 1.5
  // KB.
  const power = Math.min(units.length - 1, Math.max(0, Math.floor(Math.log2(bytes) / 10)));
  const size = bytes / 1024 ** power;
  return `${size.toLocaleString(currentLanguage(), { maximumFractionDigits: size >= 10 ? 0 : 1 })} ${units[power]}`;
}
