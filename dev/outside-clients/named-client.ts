import { accessSync, closeSync, constants, openSync, readSync, statSync } from "node:fs";

/** Returns the path of the user's own client that the variable names. One that can't work is reported and ignored. */
export function namedClient(variable: string): string | undefined {
  const path = process.env[variable];
  if (!path) return;
  const problem = problemOf(path);
  if (!problem) return path;
  console.warn(`${variable} is ignored: ${path} ${problem}`);
}

function problemOf(path: string): string | null {
  try {
    accessSync(path, constants.X_OK);
    if (!statSync(path).isFile()) return "is not a file.";
  } catch {
    return "is not a program that can be run.";
  }
  return beginningOf(path).startsWith("#!/usr/bin/env ")
    ? "is a script that searches for its interpreter, but a client gets no search path. Name a standalone executable."
    : null;
}

function beginningOf(path: string): string {
  const file = openSync(path, "r");
  try {
    const bytes = Buffer.alloc(16);
    return bytes.toString("latin1", 0, readSync(file, bytes));
  } finally {
    closeSync(file);
  }
}
