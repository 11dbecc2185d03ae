import { isRecord } from "../../../shared/rules.ts";
import { encodeJson } from "../../core/storage/encode-json.ts";
import type { JsonCache, JsonPieces } from "../../core/storage/json-cache.ts";
import { isSharedCopy } from "../../core/storage/shared-copy.ts";
import { validatePersistedWorkbenchState } from "../../core/storage/workbench-state-writer.ts";
import { atOnce } from "../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { storedMembers } from "../document/members.ts";
import { threadSavers, wholeMembers } from "../document/persisted-state.ts";
import { encodeParts } from "./encode-parts.ts";

/** The text of one element of a list or one field of a record, in pieces. */
type Entry = Buffer[];

/** A list or table that is longer is encoded, and cached, in runs of this many entries. */
const runLength = 200;

const comma = Buffer.from(",");

/**
 * Builds the document's text from cached pieces. It yields after each small step, where a save in the background lets
 * other work run. Each thread is taken whole at one moment; what changes later is saved by whoever changes it.
 */
export function* encodeDocument(
  host: CorvantaBackendHost,
  beforeThread: (sessionId: string) => void,
): Generator<void, Buffer[]> {
  const savers = threadSavers(host);
  const threads = new Map<string, Map<string, Entry>>();
  // The live iterator also reaches the threads that are opened meanwhile.
  for (const sessionId of host.sessions.keys()) {
    const intent = host.sessions.get(sessionId)?.pendingIntent;
    if (intent) yield* encodeParts(intent);
    if (!host.sessions.has(sessionId)) continue;
    beforeThread(sessionId);
    const members = new Map<string, Entry>();
    for (const [name, save] of savers) {
      const value = save(host, sessionId);
      if (value !== undefined) members.set(name, encodeMember(host.savedJson, `${name} of ${sessionId}`, value));
    }
    threads.set(sessionId, members);
    yield;
  }

  const whole = wholeMembers(host);
  validatePersistedWorkbenchState(whole);
  const kept = [...threads]
    .filter(([sessionId]) => host.sessions.has(sessionId))
    .map(([sessionId, members]) => ({ key: keyOf(sessionId), members }));
  const fields: Entry[] = [];
  for (const [name, form] of Object.entries(storedMembers)) {
    yield;
    if (form === "whole") {
      if (whole[name] !== undefined)
        fields.push([keyOf(name), ...(yield* encodeWhole(host.savedJson, name, whole[name]))]);
      continue;
    }
    const entries = kept.flatMap(({ key, members }) => {
      const text = members.get(name);
      return text ? [form === "list by thread" ? text : [key, ...text]] : [];
    });
    fields.push([keyOf(name), ...(form === "list by thread" ? asList(entries) : asRecord(entries))]);
  }
  host.savedJson.prune();
  return asRecord(fields);
}

/**
 * What a thread waits to write can be many whole files. They never change, so each is encoded once, before the thread is
 * taken, and stays in a piece of its own.
 */
function encodeMember(cache: JsonCache, path: string, value: unknown): Entry {
  if (!isRecord(value) || !isRecord(value.pendingIntent)) return [...cache.encode(path, value)];
  const { pendingIntent, ...others } = value;
  const text = withoutEnds(cache.encode(path, others));
  return [
    Buffer.from("{"),
    ...text,
    comma,
    keyOf("pendingIntent"),
    ...atOnce(encodeParts(pendingIntent)),
    Buffer.from("}"),
  ];
}

/** Most members are small and encoded anew. Long lists and tables, which grow with every turn, go through the cache. */
function* encodeWhole(cache: JsonCache, path: string, value: unknown): Generator<void, Buffer[]> {
  if (isSharedCopy(value)) return [...(yield* encodeParts(value))];
  if (Array.isArray(value) && value.length > runLength) {
    return asList(yield* encodeRuns(cache, path, [...value], (run) => run));
  }
  if (!isRecord(value)) return [encodeJson(value)];
  const keys = Object.keys(value).filter((key) => value[key] !== undefined);
  if (keys.length > runLength) {
    return asRecord(
      yield* encodeRuns(cache, path, keys, (run) => Object.fromEntries(run.map((key) => [key, value[key]]))),
    );
  }
  if (!keys.some((key) => Array.isArray(value[key]) && value[key].length > runLength)) return [encodeJson(value)];
  const fields: Entry[] = [];
  for (const key of keys) fields.push([keyOf(key), ...(yield* encodeWhole(cache, `${path}.${key}`, value[key]))]);
  return asRecord(fields);
}

function* encodeRuns<Item>(
  cache: JsonCache,
  path: string,
  items: Item[],
  valueOfRun: (run: Item[]) => object,
): Generator<void, Entry[]> {
  const runs: Entry[] = [];
  for (let start = 0; start < items.length; start += runLength) {
    const text = cache.encode(`${path} from ${start}`, valueOfRun(items.slice(start, start + runLength)));
    const entries = withoutEnds(text);
    if (entries.some(({ length }) => length > 0)) runs.push(entries);
    yield;
  }
  return runs;
}

/** What stands between the brackets. */
function withoutEnds(pieces: JsonPieces): Entry {
  const inner = [...pieces];
  inner[0] = inner[0]!.subarray(1);
  inner[inner.length - 1] = inner.at(-1)!.subarray(0, -1);
  return inner;
}

const keyOf = (name: string) => Buffer.from(`${JSON.stringify(name)}:`);
const asList = (entries: Entry[]) => enclosed("[", entries, "]");
const asRecord = (entries: Entry[]) => enclosed("{", entries, "}");

function enclosed(opening: string, entries: Entry[], closing: string): Buffer[] {
  const pieces: Buffer[] = [Buffer.from(opening)];
  for (const entry of entries) {
    if (pieces.length > 1) pieces.push(comma);
    for (const piece of entry) pieces.push(piece);
  }
  pieces.push(Buffer.from(closing));
  return pieces;
}
