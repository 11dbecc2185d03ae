// The browser's debugger holds a page for seconds while it hands a photo over, and for a tenth of one with the thread list
// of a large workbench. So the page fetches a large answer as it would any file.
import { randomUUID } from "node:crypto";
import type { Route } from "playwright-core";
import type { PlainParcel } from "./parcel.ts";
import type { Answer } from "./request-channels.ts";

/** Tells the page where the text of its answer lies. */
export interface KeptAnswer {
  kept: { address: string } & Pick<PlainParcel, "undefinedAt">;
}

const LEAST_LENGTH = 128 * 1024;

export function createLargeAnswers() {
  const kept = new Map<string, string>();
  return {
    keep(answer: Answer): Answer | KeptAnswer {
      const { value } = answer;
      if (!value || !("json" in value) || value.json.length < LEAST_LENGTH) return answer;
      const address = `/answers/${randomUUID()}`;
      kept.set(address, value.json);
      return { kept: { address, undefinedAt: value.undefinedAt } };
    },
    /** Serves an answer once. Returns undefined for any other address. */
    serve(route: Route): Promise<void> | undefined {
      const { pathname } = new URL(route.request().url());
      const body = kept.get(pathname);
      kept.delete(pathname);
      return body === undefined ? undefined : route.fulfill({ contentType: "application/json", body });
    },
  };
}
