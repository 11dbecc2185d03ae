/*
 * Checks a classification request and brings its texts into a bounded form. The envelope is parsed
 * first, because its attachments supply the names that attachment records must bear. Each record
 * is then checked and perhaps shortened, and only the resulting texts are counted. One refused
 * record refuses the whole request.
 */
import { hasExactKeys, isRecord } from "../../../../shared/rules.ts";
import {
  type VideoCorvantaContextCollection,
  VideoCorvantaSourceRecord,
} from "../../../../shared/video/context/classification.ts";
import {
  LIMITS,
  parseEnvelope,
  type VideoCorvantaContextAttachment,
} from "../../../../shared/video/context/envelope.ts";

const MAX_RECORDS = 64;
/**
 * Holds for the sum of the texts after `parseRecord` has shortened them, not for what was sent.
 */
const MAX_RECORD_CHARACTERS = 16_000;

/** The role and authority that a record of each kind may have. */
const standings: Record<VideoCorvantaSourceRecord["kind"], string[]> = {
  invocation: ["user explicit_invocation"],
  summary: ["metadata session_summary"],
  title: ["metadata session_summary"],
  message: ["user user_statement", "assistant assistant_evidence"],
  attachment: ["metadata explicit_invocation", "metadata session_summary"],
};

export function parseRecord(
  value: unknown,
  materials: ReadonlyMap<string, VideoCorvantaContextAttachment>,
): VideoCorvantaSourceRecord | undefined {
  const parsed = VideoCorvantaSourceRecord.safeParse(value).data;
  // Role and authority are tested as a pair: a message with role "user" and authority
  // "assistant_evidence" is refused, though each value is allowed in another pair.
  if (!parsed || !standings[parsed.kind].includes(`${parsed.role} ${parsed.authority}`)) return undefined;
  // Only an attachment record keeps its `attachmentId`, since its branch returns `parsed`. An id
  // that the envelope doesn't have yields undefined, which equals no text, so that record is
  // refused.
  const { attachmentId = "", ...record } = parsed;
  if (record.kind === "attachment")
    return materials.get(attachmentId)?.displayName === record.text ? parsed : undefined;

  // Matches the bare command, or the command with blanks and an argument on the same line. With a
  // line break in the text there is no match, and the record is cut like any other.
  const command = record.kind === "invocation" && /^(\/video-corvanta)(?:[^\S\n]+(.*))?$/.exec(record.text);
  // One long answer, as most chats have, must not cost the whole chat its reading.
  if (!command) return { ...record, text: record.text.slice(0, LIMITS.objective) };
  // "/video-corvanta   make a clip " becomes "/video-corvanta make a clip", and the outer trim
  // removes the space that a bare command would end with. An overlong argument is refused, not
  // cut.
  const argument = command[2]?.trim() ?? "";
  return argument.length <= LIMITS.objective ? { ...record, text: `${command[1]} ${argument}`.trim() } : undefined;
}

/** The envelope and records of a classification request, or nothing when any rule fails. */
export function parseCollection(request: unknown): VideoCorvantaContextCollection | undefined {
  if (!isRecord(request) || !hasExactKeys(request, ["envelope", "records"])) return undefined;
  const envelope = parseEnvelope(request.envelope);
  if (!envelope || !Array.isArray(request.records) || request.records.length > MAX_RECORDS) return undefined;
  const materials = new Map(envelope.attachments.map((material) => [material.attachmentId, material]));
  const records = request.records.flatMap((record) => parseRecord(record, materials) ?? []);
  const characters = records.reduce((sum, { text }) => sum + text.length, 0);
  // Refused records have already dropped out, so one comparison finds both faults: of three sent
  // records, one refused or two with the same id leave two ids, and 2 isn't 3.
  const areAllValidAndDistinct = new Set(records.map(({ id }) => id)).size === request.records.length;
  return areAllValidAndDistinct && characters <= MAX_RECORD_CHARACTERS ? { envelope, records } : undefined;
}
