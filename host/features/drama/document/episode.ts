/*
 * Checks one episode: the required members first, then those optional ones that are present.
 * Unknown members of the episode are refused, while its stored structure is only cloned. The
 * canvas layout and the asset notes are tables keyed by id, and both go through `entriesOf`, which
 * checks keys and values together.
 */
import type { DramaEpisode, DramaEpisodeCanvasLayout } from "../../../../shared/drama/project-records.ts";
import type { PromptCorvantaDramaStructure } from "../../../../shared/drama/structure-records.ts";
import { parseDramaContinuityReport } from "./continuity.ts";
import {
  boundedText,
  type Check,
  count,
  identifier,
  knownKeys,
  members,
  optionalMembers,
  record,
  text,
  textList,
} from "./field-checks.ts";
import { parseDramaEpisodePlanningProposal } from "./planning.ts";
import { parseSettlement } from "./settlement.ts";

const FARTHEST = 1_000_000;

/** Whoever writes a structure checks it; a stored one may be older than today's rules. */
const anyStructure: Check<PromptCorvantaDramaStructure> = (value) =>
  structuredClone(value) as PromptCorvantaDramaStructure;

const assetNotes: Check<Record<string, string>> = (value, label) =>
  entriesOf(value, label, "assetNotes asset id", boundedText(4000));

const coordinate: Check<number> = (value) => {
  // NaN fails this comparison too, so it needs no test of its own.
  const isValid = typeof value === "number" && Math.abs(value) <= FARTHEST;
  if (!isValid) throw new Error("episode.canvas coordinate is invalid");
  return value;
};

const zoom: Check<number> = (value, label) => {
  // The range is written as a negated "inside" test because NaN fails every comparison; asking
  // whether it lies below 0.05 or above 20 would let it through.
  if (typeof value !== "number" || !(value >= 0.05 && value <= 20)) throw new Error(`${label} is invalid`);
  return value;
};

const position: Check<{ x: number; y: number }> = (value) => {
  const fields = record(value, "episode.canvas position");
  // The empty label is never seen, since `coordinate` reports under a fixed name.
  return members(fields, "", { x: coordinate, y: coordinate });
};

const layout: Check<DramaEpisodeCanvasLayout> = (value, label) => {
  const fields = record(value, label);
  const viewport = record(fields.viewport, "episode.canvas.viewport");
  // Zoom is read before the positions and the viewport's x and y, so its failure is the one
  // reported when several are wrong.
  const checkedZoom = zoom(viewport.zoom, "episode.canvas zoom");
  const cards = record(fields.positions, "episode.canvas.positions");
  const positions = entriesOf(cards, label, "episode.canvas node id", position);
  return { positions, viewport: { ...members(viewport, "", { x: coordinate, y: coordinate }), zoom: checkedZoom } };
};

const required = { id: identifier, title: text, durationMs: count, shotIds: textList };

const optional = {
  brief: text,
  structure: anyStructure,
  assetNotes,
  planningProposal: parseDramaEpisodePlanningProposal,
  continuityReport: parseDramaContinuityReport,
  settlement: parseSettlement,
  canvas: layout,
};

const known = [...Object.keys(required), ...Object.keys(optional)];

export function parseEpisode(value: unknown): DramaEpisode {
  // Missing members aren't looked for here. They reach their own check as undefined, so a missing
  // title fails as "episode.title must be a text".
  const fields = knownKeys(value, "episode", known);
  return { ...members(fields, "episode", required), ...optionalMembers(fields, "episode", optional) };
}

function entriesOf<Value>(value: unknown, label: string, keyLabel: string, check: Check<Value>): Record<string, Value> {
  // Entries without a value are dropped before their keys are checked, so a bad key with undefined
  // behind it doesn't fail.
  const entries = Object.entries(record(value, label)).filter(([, entry]) => entry !== undefined);
  return Object.fromEntries(entries.map(([key, entry]) => [identifier(key, keyLabel), check(entry, label)]));
}
