// The browser's debugger holds a page for seconds while it hands a photo over, and for a tenth of one with the thread list
// of a large workbench. So the page fetches a large answer as it would any file, in parts: the browser ends the connection
// at a message of 100 MB.
import { randomUUID } from "node:crypto";
import type { Route } from "playwright-core";
import { type PlainParcel, packInSlices } from "./parcel.ts";
import type { Answer, Outcome } from "./request-channels.ts";

/** Tells the page where the text of its answer lies: at the address with the number of each part behind it. */
export interface KeptAnswer {
  kept: { address: string; parts: number } & Pick<PlainParcel, "undefinedAt">;
}

const LEAST_LENGTH = 128 * 1024;
const PART_LENGTH = 1024 * 1024;

export type LargeAnswers = ReturnType<typeof createLargeAnswers>;

export function createLargeAnswers() {
  const kept = new Map<string, string[]>();
  return {
    async pack({ value, failure }: Outcome): Promise<Answer | KeptAnswer> {
      if (failure !== undefined) return { failure };
      const parcel = await packInSlices(value);
      if (!("texts" in parcel)) return { value: parcel };
      const { texts, undefinedAt } = parcel;
      const parts = partsOf(texts);
      if (parts.length === 1 && lengthOf(texts) < LEAST_LENGTH) return { value: { json: texts.join(""), undefinedAt } };
      const address = `/answers/${randomUUID()}/`;
      for (const [number, part] of parts.entries()) kept.set(address + number, part);
      return { kept: { address, parts: parts.length, undefinedAt } };
    },
    /** Serves each part once. Returns undefined for any other address. */
    serve(route: Route): Promise<void> | undefined {
      const { pathname } = new URL(route.request().url());
      const part = kept.get(pathname);
      kept.delete(pathname);
      return part && route.fulfill({ contentType: "application/json", body: part.join("") });
    },
  };
}

const lengthOf = (texts: readonly string[]) => texts.reduce((sum, { length }) => sum + length, 0);

function partsOf(texts: readonly string[]): string[][] {
  const parts: string[][] = [[]];
  let length = 0;
  for (const text of texts) {
    if (length + text.length > PART_LENGTH && length > 0) {
      parts.push([]);
      length = 0;
    }
    parts.at(-1)!.push(text);
    length += text.length;
  }
  return parts;
}
