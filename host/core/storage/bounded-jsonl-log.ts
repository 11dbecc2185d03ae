import { closeSync, fstatSync, mkdirSync, openSync, readSync, statSync, writeSync } from "node:fs";
import { dirname } from "node:path";
import { isCount } from "../../../shared/rules.ts";
import { rotateFile } from "./file-rotation.ts";

export const DEFAULT_JSONL_MAX_BYTES = 2 * 1024 * 1024;
export const DEFAULT_JSONL_MAX_ROTATED_FILES = 2;
const defaultTailLines = 100;
const longestCharacter = 4;

/** A diagnostic log of JSON lines that never outgrows its limit: a full file is set aside and the oldest one goes. */
export interface BoundedJsonlLog {
  /** A line that alone passes the limit is left out. */
  append(line: string): void;
  /** The newest lines of the current file; the first of them is cut at its start where the budget ends. */
  readTail(budget?: { maxBytes?: number; maxLines?: number }): string;
}

export interface BoundedJsonlLogOptions {
  maxFileBytes?: number;
  maxRotatedFiles?: number;
}

export function createBoundedJsonlLog(filePath: string, options: BoundedJsonlLogOptions = {}): BoundedJsonlLog {
  const maxFileBytes = countOr(DEFAULT_JSONL_MAX_BYTES, options.maxFileBytes || undefined);
  const maxRotatedFiles = countOr(DEFAULT_JSONL_MAX_ROTATED_FILES, options.maxRotatedFiles);
  mkdirSync(dirname(filePath), { recursive: true });

  return {
    append(line) {
      const encoded = Buffer.from(`${line}\n`);
      if (encoded.length > maxFileBytes) return;
      if (sizeOf(filePath) + encoded.length > maxFileBytes) rotateFile(filePath, maxRotatedFiles);
      const file = openSync(filePath, "a");
      try {
        // Another process may have filled the file since its size was read.
        if (fstatSync(file).size + encoded.length <= maxFileBytes) writeSync(file, encoded);
      } finally {
        closeSync(file);
      }
    },

    readTail(budget = {}) {
      const maxBytes = countOr(DEFAULT_JSONL_MAX_BYTES, budget.maxBytes);
      const maxLines = countOr(defaultTailLines, budget.maxLines);
      const size = sizeOf(filePath);
      if (maxBytes === 0 || maxLines === 0 || size === 0) return "";

      const end = readEnd(filePath, Math.min(size, maxBytes + longestCharacter));
      let text = end.toString("utf8", nextCharacter(end, 0));
      if (end.length < size) text = text.slice(text.indexOf("\n") + 1);
      const lines = text.split("\n").filter((line) => line !== "");
      const newest = Buffer.from(lines.slice(-maxLines).join("\n"));
      const overrun = Math.max(0, newest.length + 1 - maxBytes);
      const fitting = newest.toString("utf8", nextCharacter(newest, overrun));
      return fitting && `${fitting}\n`;
    },
  };
}

function countOr(normal: number, value: number | undefined): number {
  return isCount(value) ? value : normal;
}

function sizeOf(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0;
}

function readEnd(path: string, length: number): Buffer {
  const file = openSync(path, "r");
  try {
    const bytes = Buffer.alloc(length);
    return bytes.subarray(0, readSync(file, bytes, 0, length, fstatSync(file).size - length));
  } finally {
    closeSync(file);
  }
}

/** Where the first whole character at or after the offset begins. */
function nextCharacter(bytes: Buffer, offset: number): number {
  let start = offset;
  while (start < bytes.length && (bytes[start]! & 0b1100_0000) === 0b1000_0000) start += 1;
  return start;
}
