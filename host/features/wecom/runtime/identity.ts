/*
 * Reduces an identity answer of unknown shape to a flat record of texts, or to null unless it
 * tells both a user and a bot. The answer holds either plain fields or one text block that is read
 * line by line, and a mix of the two is refused. The stable form leaves out display names and
 * sorts the keys, so two identities can be compared as strings.
 */
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { reportsFailure } from "./decode-failure.ts";

/** The user who authorized the bot, and that bot. */
export type WecomIdentity = Readonly<Record<string, string>>;

export const userKeys = ["userid", "user_id", "open_userid", "open_vid"];
const botKeys = ["bot_id", "botId", "botid"];
const identityKeys = [...userKeys, ...botKeys];
const displayKeys = ["name", "user_name", "username", "bot_name", "botName"];

const hasUserAndBot = (record: Record<string, unknown>) =>
  [userKeys, botKeys].every((keys) => keys.some((key) => isNonBlank(record[key])));

const textsOf = (record: Record<string, unknown>, keys: readonly string[]): WecomIdentity =>
  Object.fromEntries(keys.flatMap((key) => (isNonBlank(record[key]) ? [[key, record[key]]] : [])));

export function normalizeWecomIdentity(value: unknown): WecomIdentity | null {
  if (!isRecord(value) || reportsFailure(value)) return null;
  const record = "data" in value ? value.data : value;
  if (!isRecord(record) || reportsFailure(record)) return null;
  if ("extra_identity_context" in record) {
    // An id field beside the block could name a second identity, so its mere presence refuses the
    // answer, even if it is blank.
    return identityKeys.some((key) => key in record) ? null : parseContextIdentity(record.extra_identity_context);
  }
  return hasUserAndBot(record) ? textsOf(record, [...identityKeys, ...displayKeys]) : null;
}

/** The block has the bot's heading, name and id, then the user's, then any remarks. */
function parseContextIdentity(text: unknown): WecomIdentity | null {
  if (!isText(text) || text.length > 8192) return null;
  const lines = text.split(/\r?\n/).flatMap((line) => line.trim() || []);
  if (lines.shift() !== "<extra_identity_context>" || lines.pop() !== "</extra_identity_context>") return null;
  const bot = readSection(lines.slice(0, 3), "机器人身份：");
  const user = readSection(lines.slice(3, 6), "授权真人用户身份：");
  // Remarks may follow the sixth line, but none that reads like another name, id, heading or tag.
  const secondIdentity = /^(?:名字：|ID：|机器人身份：$|授权真人用户身份：$)|<\/?extra_identity_context>/;
  if (!bot || !user || lines.slice(6).some((line) => secondIdentity.test(line))) return null;
  return { bot_id: bot.id, bot_name: bot.name, userid: user.id, name: user.name };
}

function readSection([first, ...fields]: string[], heading: string): { id: string; name: string } | null {
  // The order of the two fields doesn't matter. "ID：ab1" gives "ab1", and a missing field gives a
  // text that fails the length check below.
  const field = (start: string) => (fields.find((line) => line.startsWith(start)) ?? "").slice(start.length).trim();
  const [id, name] = [field("ID："), field("名字：")];
  return first === heading && /^[\w-]{1,256}$/.test(id) && /^\P{Cc}{1,160}$/u.test(name) ? { id, name } : null;
}

/** The same for the same user and bot, whatever they are called. */
export function stableIdentity(identity: unknown): string {
  // Throws instead of returning a partial key, since two incomplete identities could otherwise
  // look the same.
  if (!isRecord(identity) || !hasUserAndBot(identity)) throw new Error("WeCom identity verification failed");
  return JSON.stringify(textsOf(identity, identityKeys.toSorted()));
}
