// The arguments of tool calls, kept while the model writes them.
import type { ToolArgsDelta } from "../../../../shared/session/progress/runtime-event.ts";
import { StreamingJsonStringField } from "./json-string-field.ts";
import type { SourceKind } from "./source-kind.ts";

/** One tool call of a model's answer. */
export interface ToolRecord {
  rawArgs: string;
  /** As the host counts them. */
  bytes: number;
  toolName: string | null;
  pathField: StreamingJsonStringField;
  contentField: StreamingJsonStringField;
  compositionSourceField: StreamingJsonStringField;
  /** The call was shown while its turn made a presentation, so its HTML file is one. */
  deckContextSeen: boolean;
  /** What the call was last shown as holds until its path is complete. */
  sourceLatched: boolean;
  sourceKind: SourceKind | null;
}

export class ProcessVizStore {
  /** By stream, then by the call's place in the answer. */
  readonly #streams = new Map<string, Map<number, ToolRecord>>();

  ingest({ streamId, toolCallIndex, toolName, argsDelta, totalArgsLength }: ToolArgsDelta): void {
    const tools = this.#streams.get(streamId) ?? new Map<number, ToolRecord>();
    this.#streams.set(streamId, tools);
    const tool = tools.get(toolCallIndex) ?? newToolRecord();
    tools.set(toolCallIndex, tool);
    tool.rawArgs += argsDelta;
    tool.bytes = totalArgsLength;
    tool.toolName = toolName || tool.toolName;
    for (const field of [tool.pathField, tool.contentField, tool.compositionSourceField]) field.push(argsDelta);
  }

  getTool(streamId: string, toolCallIndex: number): ToolRecord | undefined {
    return this.#streams.get(streamId)?.get(toolCallIndex);
  }

  /** The largest first. */
  getTools(streamId: string): ToolRecord[] {
    return [...(this.#streams.get(streamId)?.values() ?? [])].sort((one, other) => other.bytes - one.bytes);
  }

  getPrimaryTool(streamId: string): ToolRecord | undefined {
    return this.getTools(streamId)[0];
  }

  reset(): void {
    this.#streams.clear();
  }
}

const newToolRecord = (): ToolRecord => ({
  rawArgs: "",
  bytes: 0,
  toolName: null,
  pathField: new StreamingJsonStringField("path"),
  contentField: new StreamingJsonStringField("content"),
  compositionSourceField: new StreamingJsonStringField("compositionSource"),
  deckContextSeen: false,
  sourceLatched: false,
  sourceKind: null,
});

export interface TurnStream {
  store: ProcessVizStore;
  streamId: string;
}

interface StreamEntry extends TurnStream {
  turnMessageId: string;
  lastSequence: number;
}

/**
 * The streams of all sessions.
 *
 * A stream ends with its model call's text. A call that breaks off never ends it: `clearTurn` and `clearSession` free
 * what is left when a turn settles or a thread is deleted.
 */
export class SessionProcessVisualizationStore {
  readonly #sessions = new Map<string, StreamEntry[]>();
  #sequence = 0;

  ingest(sessionId: string | null | undefined, delta: ToolArgsDelta): void {
    if (!sessionId) return;
    const entries = this.#sessions.get(sessionId) ?? [];
    this.#sessions.set(sessionId, entries);
    const { streamId } = delta;
    const turnMessageId = delta.turnMessageId || unknownTurn;
    let entry = entries.find(isStream(turnMessageId, streamId));
    if (!entry) {
      entry = { store: new ProcessVizStore(), streamId, turnMessageId, lastSequence: 0 };
      entries.push(entry);
    }
    entry.store.ingest(delta);
    entry.lastSequence = ++this.#sequence;
  }

  /** The turn's stream that was fed last. */
  get(sessionId: string | null | undefined, turnMessageId: string | null | undefined): TurnStream | null {
    if (!sessionId || !turnMessageId) return null;
    const entries = (this.#sessions.get(sessionId) ?? []).filter((entry) => entry.turnMessageId === turnMessageId);
    const [latest] = entries.sort((one, other) => other.lastSequence - one.lastSequence);
    return latest ? { store: latest.store, streamId: latest.streamId } : null;
  }

  /** Returns true if there was such a stream. */
  finish(sessionId: string | null | undefined, turnMessageId: string | null | undefined, streamId: string): boolean {
    return this.#remove(sessionId, isStream(turnMessageId || unknownTurn, streamId));
  }

  clearSession(sessionId: string | null | undefined): void {
    if (sessionId) this.#sessions.delete(sessionId);
  }

  clearTurn(sessionId: string | null | undefined, turnMessageId: string | null | undefined): void {
    if (turnMessageId) this.#remove(sessionId, (entry) => entry.turnMessageId === turnMessageId);
  }

  #remove(sessionId: string | null | undefined, isGone: (entry: StreamEntry) => boolean): boolean {
    const entries = sessionId ? this.#sessions.get(sessionId) : undefined;
    if (!sessionId || !entries) return false;
    const kept = entries.filter((entry) => !isGone(entry));
    if (kept.length > 0) this.#sessions.set(sessionId, kept);
    else this.#sessions.delete(sessionId);
    return kept.length < entries.length;
  }
}

/** Stands for the turn of a stream that names none. */
const unknownTurn = "unknown";

const isStream = (turnMessageId: string, streamId: string) => (entry: StreamEntry) =>
  entry.turnMessageId === turnMessageId && entry.streamId === streamId;
