// What of a model's tool calls can be watched while they are being written.
import type { WorkProfile } from "../progress/work-profile.ts";
import { closedSlideCount, sliceDeck } from "./deck-preview.ts";
import type { StreamingJsonStringField } from "./json-string-field.ts";
import { classifySourcePath, isPreviewProfile, type SourceKind } from "./source-kind.ts";
import type { ProcessVizStore, ToolRecord } from "./tool-argument-store.ts";

export interface SourceView {
  mode: "source";
  bytes: number;
  /** A deck's complete slides as a page of their own. It holds whatever the model wrote: show it only sandboxed. */
  readonly previewHtml: string | null;
  sourceText: string;
  sourceKind: SourceKind;
  /** Of a deck with complete slides. */
  pageCount?: number;
}

/** A call whose text isn't shown tells its size alone. */
export type ProcessView = SourceView | { mode: "bytes"; bytes: number };

/** What a user approves or rejects in a review belongs into the review alone. */
const reviewTools = ["content_review", "respond_to_content_review"];

export function inferSourceKind(
  tool: ToolRecord,
  profile: WorkProfile,
): { kind: SourceKind | null; pathRejectsSource: boolean } {
  if (tool.toolName !== null && reviewTools.includes(tool.toolName)) return { kind: null, pathRejectsSource: true };
  if (tool.compositionSourceField.started) return { kind: "code", pathRejectsSource: false };
  if (tool.pathField.done) {
    const kind = classifySourcePath(tool.pathField.value, profile, tool.deckContextSeen);
    return { kind, pathRejectsSource: kind === null };
  }
  return { kind: tool.sourceKind ?? kindBeforePath(tool, profile), pathRejectsSource: false };
}

function kindBeforePath(tool: ToolRecord, profile: WorkProfile): SourceKind | null {
  if (!tool.contentField.started) return null;
  if (isPreviewProfile(profile)) return "html-deck";
  return tool.toolName === "run_command" ? null : "text";
}

/** The largest call whose text can be shown, else the largest. */
export function chooseProcessVizTool(
  store: ProcessVizStore,
  streamId: string,
  profile: WorkProfile,
): ToolRecord | null {
  const tools = store.getTools(streamId);
  return tools.find((tool) => writesSource(tool) && inferSourceKind(tool, profile).kind !== null) ?? tools[0] ?? null;
}

export function deriveProcessVizView(
  store: ProcessVizStore,
  streamId: string,
  profile: WorkProfile,
): ProcessView | null {
  const tool = chooseProcessVizTool(store, streamId, profile);
  if (!tool || tool.bytes === 0) return null;
  const { bytes } = tool;
  const { kind, pathRejectsSource } = inferSourceKind(tool, profile);
  if (isPreviewProfile(profile) && !pathRejectsSource) tool.deckContextSeen = true;
  const source = sourceField(tool);
  if (!source.started) return tool.toolName === "run_command" ? { mode: "bytes", bytes } : null;
  if (kind === null) return { mode: "bytes", bytes };
  tool.sourceLatched = true;
  tool.sourceKind = kind;
  return kind === "html-deck" ? deckView(source, bytes) : sourceView(source.value, kind, bytes);
}

const sourceView = (sourceText: string, sourceKind: SourceKind, bytes: number): SourceView => ({
  mode: "source",
  bytes,
  previewHtml: null,
  sourceText,
  sourceKind,
});

function deckView({ value: deck, done }: StreamingJsonStringField, bytes: number): SourceView {
  const closed = closedSlideCount(deck);
  const view = sourceView(deck, "html-deck", bytes);
  if (done) return { ...view, previewHtml: deck, pageCount: Math.max(1, closed) };
  if (closed === 0) return view;
  return {
    ...view,
    pageCount: closed,
    // Made when asked for, since it takes parsing the whole deck.
    get previewHtml() {
      return sliceDeck(deck, closed);
    },
  };
}

export interface ProcessVizDiagnostics {
  bytes: number;
  toolCount: number;
  toolName: string | null;
  selectedBytes: number;
  selectedToolName: string | null;
  pathStarted: boolean;
  pathDone: boolean;
  pathValue: string;
  contentStarted: boolean;
  contentDone: boolean;
  contentChars: number;
  sourceLatched: boolean;
  sourceKind: SourceKind | null;
  sourceToolCount: number;
}

/** For the debug log: why a stream is shown as it is. */
export function deriveProcessVizDiagnostics(
  store: ProcessVizStore,
  streamId: string,
  profile: WorkProfile = "generic",
): ProcessVizDiagnostics | null {
  const tools = store.getTools(streamId);
  const selected = chooseProcessVizTool(store, streamId, profile);
  const [largest] = tools;
  if (!largest || !selected || largest.bytes === 0) return null;
  const source = sourceField(selected);
  return {
    bytes: largest.bytes,
    toolCount: tools.length,
    toolName: largest.toolName,
    selectedBytes: selected.bytes,
    selectedToolName: selected.toolName,
    pathStarted: selected.pathField.started,
    pathDone: selected.pathField.done,
    pathValue: selected.pathField.value,
    contentStarted: source.started,
    contentDone: source.done,
    contentChars: source.value.length,
    sourceLatched: selected.sourceLatched,
    sourceKind: selected.sourceKind,
    sourceToolCount: tools.filter(writesSource).length,
  };
}

const sourceField = ({ contentField, compositionSourceField }: ToolRecord) =>
  contentField.started ? contentField : compositionSourceField;

const writesSource = (tool: ToolRecord) => sourceField(tool).started && tool.toolName !== "run_command";
