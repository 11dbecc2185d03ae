import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { TextEncryption } from "../core/storage/secret-box.ts";

/** Secure storage whose bytes don't show the text; `available` can be switched off. */
export function createTestStorage(): TextEncryption & { available: boolean } {
  const turned = (bytes: Uint8Array) => bytes.map((byte) => byte ^ 0xa5);
  return {
    available: true,
    encrypt: (text) => Buffer.concat([Buffer.from("box:"), turned(Buffer.from(text))]),
    decrypt(bytes) {
      const box = Buffer.from(bytes);
      if (box.toString("latin1", 0, 4) !== "box:") throw new Error("These bytes are not mine.");
      return Buffer.from(turned(box.subarray(4))).toString();
    },
  };
}

/** Everything that stands in the folder's files. */
export function allText(folder: string): string {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => readFileSync(join(entry.parentPath, entry.name), "utf8"))
    .join("\n");
}
