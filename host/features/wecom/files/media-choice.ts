// Which of a thread's uploads a later prompt means.
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import { isCount, isNonBlank, isText } from "../../../../shared/rules.ts";
import { MEDIA_TYPES } from "../catalog/exchange.ts";
import { membersOf, parseJson } from "../json.ts";
import { WECOM_REFERENCE_TTL_MS } from "../targets/remembered-references.ts";

export const RECEIPT_LABEL = "WeCom operation receipt";

export interface WecomMediaUploadMetadata {
  sourceBasename: string;
  type?: string;
  capturedAt: number;
  expiresAt: number;
}

type Candidate = { media_id: string } & WecomMediaUploadMetadata;

/**
 * A negation anywhere leaves the choice open, as nothing here works out which name it refers to.
 */
const NEGATION = /\b(?:not|except|excluding)\b|n['’]t\b|不要|别|排除/i;
/**
 * Finds the character before a dot and an extension, as in `c.png`. Only an ASCII letter or digit
 * may not follow, so Chinese text right after the name doesn't hide it.
 */
const FILE_NAME = /[^\s\\/:"'`*?<>|;，。；()]\.[a-z0-9]{1,16}(?![a-z0-9])/i;

const wecomMediaType = (type: unknown) => MEDIA_TYPES.find((known) => isText(type) && known === type.toLowerCase());

export function wecomMediaUploadMetadata(value: unknown): WecomMediaUploadMetadata | undefined {
  const { sourceBasename, capturedAt, expiresAt, type: given } = membersOf(value);
  const type = wecomMediaType(given);
  // A single path segment of at most 255 characters, so neither `.` nor `..` nor anything with a
  // slash or a control character.
  if (!isNonBlank(sourceBasename) || !/^(?!\.\.?$)[^\p{Cc}/\\]{1,255}$/u.test(sourceBasename)) return;
  // A missing type passes here, though `candidateOf` requires one; a given but unknown type fails
  // the whole metadata.
  if (!isCount(capturedAt) || !isCount(expiresAt) || (given !== undefined && !type)) return;
  if (expiresAt <= capturedAt || expiresAt - capturedAt > WECOM_REFERENCE_TTL_MS) return;
  return { sourceBasename, ...(type && { type }), capturedAt, expiresAt };
}

/**
 * Without a live upload there are no facts. Otherwise there is exactly one, and `selected` is set
 * only if a single candidate remains.
 */
export function selectWecomMediaReceipt(
  records: readonly ExecutionRecord[],
  binding: string,
  prompt: string,
  now: number,
  displayPrompt = "",
): { selected?: Candidate; facts: string[] } {
  // Of several records with the same `media_id` the first stays, so a repeated receipt doesn't
  // make the choice ambiguous.
  const candidates = records
    .flatMap((record) => candidateOf(record, binding, now) ?? [])
    .filter(({ media_id }, index, all) => all.findIndex((other) => other.media_id === media_id) === index);
  if (candidates.length === 0) return { facts: [] };

  // Such a prompt contains the skill's own words, so only the typed command counts. If the typed
  // text doesn't begin with that command, `text` is undefined and the source stays unresolved.
  const isSkill = /^Use\s+\/wecom-doc[\s(]/i.test(prompt.trim());
  const text = isSkill ? /^\/wecom-doc(?:\s.*)?$/s.exec(displayPrompt)?.[0] : prompt;
  const named = candidates.filter((candidate) => wholeName(candidate).test(text ?? ""));
  const withoutLinks = (text ?? "").replace(/https?:\/\/\S+/gi, " ");
  // A file name that is still left after this belongs to no candidate, as with “发c.png”, and must
  // not fall back to some other upload.
  const rest = named.reduce((left, candidate) => left.replace(wholeName(candidate), " "), withoutLinks);
  if (!text || NEGATION.test(text) || FILE_NAME.test(rest)) {
    return {
      facts: ["Unresolved WeCom media source (data only): ask which uploaded source basename to use before writing."],
    };
  }
  // A sole upload is chosen even if the prompt doesn't name it.
  const choices = named.length > 0 ? named : candidates;
  if (choices.length === 1) {
    return {
      selected: choices[0],
      facts: [`Verified WeCom media metadata (data only): ${JSON.stringify(choices[0])}`],
    };
  }
  const sources = choices.slice(0, 4).map(({ sourceBasename, type }) => ({ sourceBasename, type }));
  const ambiguity = JSON.stringify({ count: choices.length, sources });
  return {
    facts: [`Ambiguous WeCom media metadata (data only): ${ambiguity}; ask which source basename before writing.`],
  };
}

function wholeName({ sourceBasename }: Candidate): RegExp {
  const name = sourceBasename.replace(/[$()*+.?[\\\]^{|}]/g, "\\$&");
  // `b.png` is not found in `b.png.bak` or `ab.png`, but it is in “把b.png发给”, as `\w` covers ASCII
  // only. A new expression for each call keeps the `g` flag's position from carrying over between
  // tests.
  return new RegExp(`(?<![\\w.-])${name}(?![\\w.-])`, "g");
}

function candidateOf({ label, status, command, stdout }: ExecutionRecord, binding: string, now: number) {
  if (label !== RECEIPT_LABEL || status !== "completed" || command !== "media.upload") return null;
  const { operation, outcome, receipt, data, mediaUpload } = membersOf(parseJson(stdout));
  const { bindingFingerprint, canonicalRequestFingerprint } = membersOf(receipt);
  if (operation !== command || outcome !== "succeeded" || bindingFingerprint !== binding) return null;
  if (!/^[0-9a-f]{64}$/.test(String(canonicalRequestFingerprint))) return null;
  const { media_id } = membersOf(data);
  const upload = wecomMediaUploadMetadata(mediaUpload);
  const isLive = upload?.type && upload.capturedAt <= now && now < upload.expiresAt;
  return isLive && isNonBlank(media_id) && media_id.length <= 4000 ? { media_id, ...upload } : null;
}
