import { appendFileSync, existsSync, renameSync, rmSync, statSync } from "node:fs";
import { open } from "node:fs/promises";
import { resolve } from "node:path";
import { isCount } from "../../../shared/rules.ts";
import { nowIso } from "../clock.ts";
import { writeFileBeside } from "../storage/atomic-file.ts";
import { encodeJson } from "../storage/encode-json.ts";
import { olderFile, rotateFile } from "../storage/file-rotation.ts";
import { untilFreeSync } from "../storage/until-free.ts";
import { linesFromEnd, linesOf, readPart } from "./file-lines.ts";
import {
  appendToLogFile,
  indexLogFile,
  isSameState,
  type LinePlace,
  type LogFileIndex,
  linesOfEvents,
  payloadDigest,
  type RecordKey,
} from "./log-file-index.ts";
import { isSessionEventInput, parseSessionEvent, type SessionEvent, type SessionEventInput } from "./session-event.ts";
import { encodeSharing, hasReferences, lostPiece, pieceInLine, piecesInTexts } from "./shared-texts.ts";
import { type Cut, moveIndex, withShorterEvents } from "./shorten-events.ts";

export interface SessionEventLogOptions {
  /** Without it the file grows without end. */
  maxFileBytes?: number;
  maxRotatedFiles?: number;
  /** Lets `holdsNewest` compare the states of records; without it the log holds none. */
  recordKey?: RecordKey;
  /** How the types of the events begin whose long texts stand in the file once. It must not be limited. */
  sharing?: readonly string[];
}

interface TypedEvent {
  mutationId: string;
  sessionId: string;
  eventId?: string;
  at?: string;
}

const leastShortening = 256 * 1024;

/** Paths with an append under way, of all logs of the process. */
const busyPaths = new Set<string>();

export function createSessionEventLog(path: string, options: SessionEventLogOptions = {}): SessionEventLog {
  return new SessionEventLog(path, options);
}

/**
 * The append-only log of what happened in a session. It reads its files once and then knows what it needs of them for
 * as long as nobody else changes them, so an append costs the same however long the log is.
 */
export class SessionEventLog {
  readonly path: string;
  readonly maxFileBytes: number;
  readonly maxRotatedFiles: number;
  readonly #recordKey: RecordKey | undefined;
  readonly #sharing: readonly string[];
  /** While the file is shortened, the pieces in its old part may go. */
  #sharedFrom = 0;
  /** The size of the file from which on its events are shortened again. */
  #nextShortening = leastShortening;
  #indexes: LogFileIndex[] = [];

  constructor(path: string, options: SessionEventLogOptions) {
    this.path = resolve(path);
    this.maxFileBytes = isCount(options.maxFileBytes) && options.maxFileBytes > 0 ? options.maxFileBytes : Infinity;
    this.maxRotatedFiles = Math.max(0, Math.trunc(options.maxRotatedFiles ?? 0));
    this.#recordKey = options.recordKey;
    this.#sharing = options.sharing ?? [];
  }

  append(input: SessionEventInput): SessionEvent {
    return this.appendBatch([input])[0]!;
  }

  /** Returns an event for each input: the new one, or the one that the log holds for its mutation. */
  appendBatch(inputs: readonly SessionEventInput[]): SessionEvent[] {
    if (!Array.isArray(inputs) || !inputs.every(isSessionEventInput)) throw new TypeError("Invalid session event");
    if (inputs.length === 0) return [];
    if (busyPaths.has(this.path)) throw new Error("Concurrent session event append");
    busyPaths.add(this.path);
    try {
      return this.#append(inputs);
    } finally {
      busyPaths.delete(this.path);
    }
  }

  appendQueueSnapshot({ queue, ...event }: TypedEvent & { queue: object }): SessionEvent {
    return this.#appendTyped("queue.snapshot", event, { queue });
  }

  appendRuntimeStep({ step, ...event }: TypedEvent & { step: object }): SessionEvent {
    return this.#appendTyped("runtime.step", event, { step });
  }

  appendApprovalEvent({
    approval,
    type = "approval.requested",
    ...event
  }: TypedEvent & { approval: object; type?: string }): SessionEvent {
    return this.#appendTyped(type, event, { approval });
  }

  /** Every event, oldest first, also those of other sessions. */
  readAll(): SessionEvent[] {
    return this.readTypes("");
  }

  /** The events whose type begins in one of these ways; the others are passed over without being parsed. */
  readTypes(...beginnings: string[]): SessionEvent[] {
    const events: SessionEvent[] = [];
    const complete = this.#completion();
    for (const path of this.#paths()) {
      for (const { bytes } of linesOf(path)) {
        const isWanted = beginnings.some((beginning) => bytes.includes(beginning));
        const event = isWanted ? parseSessionEvent(bytes.toString()) : undefined;
        if (!event || !beginnings.some((beginning) => event.type.startsWith(beginning))) continue;
        events.push(...complete(event, bytes));
      }
    }
    return events;
  }

  /** Like `readTypes`, but read from the end and only back to the newest event of the given type. */
  readTypesSince(beginning: string, firstType: string): SessionEvent[] {
    const events: SessionEvent[] = [];
    for (const event of this.newestFirst(beginning)) {
      events.push(event);
      if (event.type === firstType) break;
    }
    return events.reverse();
  }

  /** The events whose type begins so, from the last to the first. Each is read when it is asked for. */
  *newestFirst(beginning: string): Generator<SessionEvent> {
    const complete = this.#completion();
    for (const { event, line } of this.#fromEnd(beginning)) {
      if (event.type.startsWith(beginning)) yield* complete(event, line);
    }
  }

  /** The events that follow a number, read from the end of the log. */
  readAfter(sequence: number): SessionEvent[] {
    const events: SessionEvent[] = [];
    const complete = this.#completion();
    for (const { event, line } of this.#fromEnd()) {
      if (event.sequence <= sequence) break;
      events.push(...complete(event, line));
    }
    return events.reverse();
  }

  /** Whether the newest event about the same record carries the same payload, so that writing it again says nothing. */
  holdsNewest(event: Pick<SessionEvent, "type" | "payload">): boolean {
    const key = this.#recordKey?.(event);
    if (key === undefined) return false;
    const newest = this.#files().findLast(({ index }) => index.newestPayloads.has(key));
    return newest?.index.newestPayloads.get(key) === payloadDigest(event.payload);
  }

  lastSequence(): number {
    return highestSequence(this.#files());
  }

  /** The same number, read from the end of the log without indexing it. */
  peekLastSequence(): number {
    return this.#fromEnd().next().value?.event.sequence ?? 0;
  }

  /** The numbers of the events right behind those that damaged lines have taken. */
  sequencesBehindGaps(): number[] {
    return this.#files().flatMap(({ index }) => index.behindGaps);
  }

  /**
   * Rewrites the events of a type as `shorten` returns them, in the background and while others append. It waits until the
   * file has doubled since the last time, so that all this work stays in proportion to what is logged.
   */
  async shortenEvents(type: string, shorten: (event: SessionEvent) => SessionEvent): Promise<void> {
    const known = this.#currentIndex();
    const end = Number(known?.stamp.size);
    if (!known || end < this.#nextShortening) return;
    this.#nextShortening = Infinity;
    this.#sharedFrom = end;
    const { ino } = known.stamp;
    const cuts: Cut[] = [];
    try {
      await writeFileBeside(
        this.path,
        withShorterEvents({ path: this.path, end, index: known }, type, shorten, cuts),
        (temporary) => {
          const index = this.#currentIndex();
          if (index?.stamp.ino !== ino) return;
          const added = Number(index.stamp.size) - end;
          // Someone may have waited for the old file to be flushed.
          if (added > 0) appendFileSync(temporary, readPart(this.path, end, added), { flush: true });
          untilFreeSync(() => renameSync(temporary, this.path));
          moveIndex(index, cuts);
          index.stamp = statSync(this.path, { bigint: true });
        },
      );
    } finally {
      this.#sharedFrom = 0;
      this.#nextShortening = Math.max(leastShortening, 2 * Number(this.#currentIndex()?.stamp.size ?? 0));
    }
  }

  /** Resolves when all that was appended so far would outlast a power cut. */
  async flush(): Promise<void> {
    if (!existsSync(this.path)) return;
    await using file = await open(this.path, "r+");
    await file.datasync();
  }

  diagnostics(): { malformedLines: number } {
    return { malformedLines: this.#files().reduce((sum, { index }) => sum + index.malformedLines, 0) };
  }

  /** Removes the current file; older ones stay. */
  clear(): void {
    rmSync(this.path, { force: true });
  }

  #appendTyped(type: string, event: TypedEvent, payload: Record<string, unknown>): SessionEvent {
    return this.append({
      ...event,
      eventId: event.eventId ?? `event-${event.mutationId}`,
      type,
      at: event.at ?? nowIso(),
      payload: structuredClone(payload),
    });
  }

  #append(inputs: readonly SessionEventInput[]): SessionEvent[] {
    const files = this.#files();
    const added = new Map<string, SessionEvent>();
    let sequence = highestSequence(files);
    const events = inputs.map((input) => {
      const known = added.get(input.mutationId) ?? this.#storedEvent(files, input.mutationId);
      if (known) return known;
      sequence += 1;
      const event: SessionEvent = { schemaVersion: 1, ...input, sequence };
      added.set(input.mutationId, event);
      return event;
    });
    if (added.size > 0) this.#write([...added.values()], files.find(({ path }) => path === this.path)?.index);
    return events;
  }

  /** Writes the events to the current file, whose index is given when there is one. */
  #write(events: readonly SessionEvent[], current: LogFileIndex | undefined): void {
    const isKnown = (digest: string) => (current?.pieces.get(digest)?.start ?? -1) >= this.#sharedFrom;
    const encoded = events.map((event) =>
      this.#sharing.some((beginning) => event.type.startsWith(beginning))
        ? { event, ...encodeSharing(event, isKnown) }
        : { event, line: encodeJson(event) },
    );
    const length = linesOfEvents(encoded).reduce((sum, line) => sum + line.length + 1, 0);
    if (length > this.maxFileBytes) return;
    const isFull = Number(current?.stamp.size ?? 0) + length > this.maxFileBytes;
    if (isFull) rotateFile(this.path, this.maxRotatedFiles);
    const index = appendToLogFile(this.path, encoded, isFull ? undefined : current, this.#recordKey);
    if (index !== current) this.#indexes.push(index);
  }

  #storedEvent(files: readonly IndexedFile[], mutationId: string): SessionEvent | undefined {
    const file = files.find(({ index }) => index.places.has(mutationId));
    const line = file && readLine(file.path, file.index.places.get(mutationId)!);
    const event = line && parseSessionEvent(line.toString());
    return event && this.#completion()(event, line)[0];
  }

  /** The events from the last to the first, without most of those that don't hold the word, and without shared texts. */
  *#fromEnd(word = ""): Generator<{ event: SessionEvent; line: Buffer }> {
    for (const path of this.#paths().reverse()) {
      for (const line of linesFromEnd(path)) {
        const event = line.includes(word) ? parseSessionEvent(line.toString()) : undefined;
        if (event) yield { event, line };
      }
    }
  }

  /** Puts the shared texts into events. The log is indexed only if there are any. */
  #completion(): (event: SessionEvent, line: Buffer) => SessionEvent[] {
    const pieces = new Map<string, string>();
    let files: readonly IndexedFile[] | undefined;
    let spare: Map<string, string> | undefined;
    const pieceOf = (digest: string) => {
      files ??= this.#files();
      let piece = pieces.get(digest) ?? sharedPiece(files, digest);
      if (piece === undefined) {
        // All steps of a turn refer to its prompt, so a single damaged line would take them all.
        spare ??= this.#piecesElsewhere();
        piece = spare.get(digest) ?? lostPiece;
      }
      pieces.set(digest, piece);
      return piece;
    };
    return (event, line) => {
      const whole = hasReferences(line) ? parseSessionEvent(line.toString(), pieceOf) : event;
      return whole ? [whole] : [];
    };
  }

  /** What is said and done stands in the log whole, too. */
  #piecesElsewhere(): Map<string, string> {
    const pieces = new Map<string, string>();
    for (const path of this.#paths()) {
      for (const { bytes } of linesOf(path)) {
        for (const [digest, piece] of piecesInTexts(bytes.toString())) pieces.set(digest, piece);
      }
    }
    return pieces;
  }

  #currentIndex(): LogFileIndex | undefined {
    return this.#files().find(({ path }) => path === this.path)?.index;
  }

  /** The files of the log, oldest first; one that has not changed keeps its index, also when it was rotated. */
  #files(): IndexedFile[] {
    const known = this.#indexes;
    const files = this.#paths().map((path) => {
      const stamp = statSync(path, { bigint: true });
      const index = known.find((index) => isSameState(index.stamp, stamp));
      return { path, index: index ?? indexLogFile(path, stamp, this.#recordKey) };
    });
    this.#indexes = files.map(({ index }) => index);
    return files;
  }

  #paths(): string[] {
    const older = Array.from({ length: this.maxRotatedFiles }, (_, number) => olderFile(this.path, number + 1));
    return [...older.reverse(), this.path].filter((path) => existsSync(path));
  }
}

interface IndexedFile {
  path: string;
  index: LogFileIndex;
}

function highestSequence(files: readonly IndexedFile[]): number {
  return Math.max(0, ...files.map(({ index }) => index.highestSequence));
}

function sharedPiece(files: readonly IndexedFile[], digest: string): string | undefined {
  const file = files.find(({ index }) => index.pieces.has(digest));
  return file && pieceInLine(readLine(file.path, file.index.pieces.get(digest)!).toString());
}

const readLine = (path: string, { start, length }: LinePlace): Buffer => readPart(path, start, length);
