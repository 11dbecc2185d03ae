import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { filesystemPlansMatchCurrentOutputs } from "../../agent/side-effects/written-files.ts";
import { decodeText } from "../../core/decode-text.ts";
import { pathIdentity, statsOf } from "../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { MAX_READ_BYTES } from "../local/read-file.ts";

/** Counted in characters, without the end. */
interface Range {
  start: number;
  end: number;
}

interface KnownText {
  digest: string;
  /** What the model was shown of it. */
  shown: Range[];
}

const digestOf = (text: string) => hash("sha256", text);

/**
 * The files as the model of each thread knows them. One that it writes whole loses whatever it hasn't seen: the rest of a
 * long file, or what the user, a command or another thread has written since.
 */
export class KnownTexts {
  readonly #known = new Map<string, Map<string, KnownText>>();
  /** Reads whose results the model hasn't been sent yet. A write of the same reply was made without them. */
  readonly #unsent = new Map<string, (() => void)[]>();

  noteRead(sessionId: string, path: string, text: string, page: Range): void {
    const digest = digestOf(text);
    const file = pathIdentity(path);
    const enter = () => {
      const earlier = this.#of(sessionId).get(file);
      const shown = earlier?.digest === digest ? [...earlier.shown, page] : [page];
      this.#of(sessionId).set(file, { digest, shown });
    };
    const unsent = this.#unsent.get(sessionId);
    if (unsent) unsent.push(enter);
    else this.#unsent.set(sessionId, [enter]);
  }

  noteSent(sessionId: string): void {
    for (const enter of this.#unsent.get(sessionId) ?? []) enter();
    this.#unsent.delete(sessionId);
  }

  /** The model wrote these bytes, or a request of the host's own shows them. */
  noteWhole(sessionId: string, path: string, bytes: Uint8Array): void {
    const text = decodeText(bytes)?.text;
    if (text === undefined) return;
    this.#of(sessionId).set(pathIdentity(path), { digest: digestOf(text), shown: [{ start: 0, end: text.length }] });
  }

  /** True as well where there is nothing to lose. */
  isKnown(sessionId: string, path: string): boolean {
    const size = statsOf(path)?.size ?? 0;
    if (size === 0) return true;
    const known = this.#of(sessionId).get(pathIdentity(path));
    if (!known || size > MAX_READ_BYTES) return false;
    const text = decodeText(readFileSync(path))?.text;
    return text !== undefined && digestOf(text) === known.digest && covers(known.shown, text.length);
  }

  delete(sessionId: string): void {
    this.#known.delete(sessionId);
    this.#unsent.delete(sessionId);
  }

  #of(sessionId: string): Map<string, KnownText> {
    const known = this.#known.get(sessionId) ?? new Map<string, KnownText>();
    this.#known.set(sessionId, known);
    return known;
  }
}

/** True for a write that would drop text which the model of the thread doesn't know. */
export function replacesUnknownText(
  { knownTexts }: CorvantaBackendHost,
  sessionId: string,
  plan: FilesystemActionPlan,
): boolean {
  return (
    plan.kind === "write_file" &&
    plan.replaces === undefined &&
    !knownTexts.isKnown(sessionId, plan.destinationPath) &&
    !filesystemPlansMatchCurrentOutputs([plan])
  );
}

function covers(ranges: readonly Range[], length: number): boolean {
  let end = 0;
  for (const range of ranges.toSorted((left, right) => left.start - right.start)) {
    if (range.start > end) return false;
    end = Math.max(end, range.end);
  }
  return end >= length;
}
