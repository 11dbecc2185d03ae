/*
 * Turns unknown data into authoring tasks and proposals, rebuilt from the fields named here. Both
 * parsers draw their known keys from the tables that also hold the checks, so an entry in a table
 * both admits a field and checks it. A proposal must also hold together as a whole: the number of
 * its shots, no shot twice, and a target that fits its kind.
 */
import {
  DRAMA_AUTHORING_KINDS,
  type DramaAuthoringProposal,
  type DramaAuthoringTask,
  type DramaShotCandidate,
} from "../../../../shared/drama/authoring-records.ts";
import { boundedText, identifier, knownKeys, listOf, members, oneOf, optionalMembers, text } from "./field-checks.ts";

/**
 * The error text in parseDramaAuthoringProposal spells this number out, so the two must change
 * together.
 */
const MOST_SHOTS = 200;

const taskMembers = { id: identifier, episodeId: identifier, createdAt: text, updatedAt: text };
const optionalOfTask = { targetId: identifier, errorMessage: text };

export function parseAuthoringTask(value: unknown): DramaAuthoringTask {
  const label = "authoring task";
  // Kind and status are named by hand, as they are checked apart from the tables.
  const keys = ["kind", "status", ...Object.keys({ ...taskMembers, ...optionalOfTask })];
  const fields = knownKeys(value, label, keys);
  const message = "authoring task kind or status is invalid";
  const kind = oneOf(DRAMA_AUTHORING_KINDS, message)(fields.kind, label);
  const status = oneOf<DramaAuthoringTask["status"]>(["running", "succeeded", "failed"], message)(fields.status, label);
  // Taking out id and episodeId leaves createdAt and updatedAt in times, which lets the result
  // list its keys in a chosen order.
  const { id, episodeId, ...times } = members(fields, label, taskMembers);
  return { id, kind, episodeId, status, ...times, ...optionalMembers(fields, label, optionalOfTask) };
}

const proposalMembers = { id: identifier, episodeId: identifier, createdAt: text, sourceFingerprint: text };
const optionalOfProposal = { shotId: identifier, instruction: boundedText(20_000) };

export function parseDramaAuthoringProposal(value: unknown): DramaAuthoringProposal {
  const label = "authoring proposal";
  const keys = ["kind", "status", "shots", ...Object.keys({ ...proposalMembers, ...optionalOfProposal })];
  const fields = knownKeys(value, label, keys);
  const message = "authoring proposal kind or status is invalid";
  const kind = oneOf<DramaAuthoringProposal["kind"]>(["script", "shot"], message)(fields.kind, label);
  const statuses = ["pending", "applied", "discarded"] as const;
  const status = oneOf<DramaAuthoringProposal["status"]>(statuses, message)(fields.status, label);
  const { id, episodeId, ...source } = members(fields, label, proposalMembers);
  const { shotId, instruction } = optionalMembers(fields, label, optionalOfProposal);

  const wrongCount = "authoring proposal requires 1–200 shots";
  // The same message serves a value that is no list here and, on the next line, a list of 0 or 201
  // shots.
  const shots = listOf(parseCandidate, wrongCount)(fields.shots, label);
  if (shots.length === 0 || shots.length > MOST_SHOTS) throw new Error(wrongCount);
  // Shots a, b, a make a set of two, which is less than three, so the proposal is refused.
  const ids = new Set(shots.map((shot) => shot.shotId));
  if (ids.size < shots.length) throw new Error("authoring proposal has duplicate shots");
  // An absent shotId never matches, since each candidate has been checked to have an id.
  const isForOneShot = shots.length === 1 && shots[0]!.shotId === shotId;
  // A "shot" proposal needs exactly one candidate, the one its shotId names. A "script" proposal
  // may not carry a shotId, even when it holds a single shot.
  if (kind === "shot" ? !isForOneShot : shotId !== undefined) throw new Error("authoring proposal target is invalid");
  return {
    id,
    kind,
    episodeId,
    ...(shotId !== undefined && { shotId }),
    ...(instruction !== undefined && { instruction }),
    ...source,
    status,
    shots,
  };
}

function parseCandidate(value: unknown): DramaShotCandidate {
  const label = "authoring proposal shot";
  const fields = knownKeys(value, label, ["shotId", "prompt", "subtitle"]);
  const { shotId, prompt } = members(fields, label, { shotId: identifier, prompt: boundedText(7000) });
  // A prompt of spaces alone counts as empty. The bound of 7000 is applied before trimming, so
  // spaces at the ends count towards it.
  if (prompt.trim() === "") throw new Error("authoring proposal shot.prompt must not be empty");
  const { subtitle } = optionalMembers(fields, label, { subtitle: boundedText(7000) });
  // An absent subtitle stays absent, while one that trims to nothing is kept as empty text.
  return { shotId, prompt: prompt.trim(), ...(subtitle !== undefined && { subtitle: subtitle.trim() }) };
}
