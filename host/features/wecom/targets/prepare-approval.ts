// Proves what a write would touch before the user is asked. It only reads.
import { createReadStream } from "node:fs";
import { basename } from "node:path";
import { text } from "node:stream/consumers";
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import { DOCUMENT_MEDIA_UPLOADS } from "../catalog/documents.ts";
import type { WecomRequest } from "../catalog/operation-spec.ts";
import { invoke, type WecomCall } from "../connector/invoke.ts";
import type { WecomApprovalEvidence } from "../connector/records.ts";
import { ensure } from "../errors.ts";
import { stageInputs } from "../files/stage-inputs.ts";
import { type Json, leavesOf, membersOf, recordsOf, textsUnder } from "../json.ts";
import { userKeys } from "../runtime/identity.ts";
import { readableDocumentLabel, smartpageIdOf } from "./document-links.ts";
import { DOCUMENT_EDITS, readTarget, targetFingerprint } from "./fingerprint.ts";
import { labelOf, resourceReferences, type WecomResourceReference } from "./references.ts";
import { isRecent, referenceKey } from "./remembered-references.ts";

/**
 * buildWecomApprovalDetail takes a preview of exactly this length as cut and marks it, so the
 * slice below has to use the same constant.
 */
export const MAX_PREVIEW_LENGTH = 12_000;
/**
 * Values under these keys go into the preview, and settingsOf leaves a matching top-level key out
 * of the settings line. A change here therefore affects both parts of the card.
 */
export const NAME_KEYS = /^(?:subject|title|name|description|new_name|file_name|folder_name|page_name)$/;
export const CONTENT_KEYS = /^(?:content|text|mdx)$/;
export const ACL_SETTERS = ["doc.members.update", "doc.rules.update"];
export const ACL_READBACK_DISCLOSURE = "当前权限无法回读；本次只提交指定设置，请到企业微信核对，无法自动恢复原权限。";

/**
 * With the m flag, ^ matches at the start of each line: a line that begins "import x" is refused,
 * while "please import x" passes.
 */
const WRITE_SCRIPTS = /<\s*(?:script|iframe|object|embed)\b|javascript\s*:|<[^>]*\son\w+\s*=|^\s*(?:import|export)\s/im;

/** What the user, and the reads of their thread, have made known. */
interface Trust {
  references: WecomResourceReference[];
  typedIds: readonly string[];
  localPaths: readonly string[];
}

/**
 * Content and targets are checked before any input is staged or the target is read, so a refused
 * request causes neither. The target as read then supplies both the fingerprint and the current
 * names, and each named reference must end up with a label.
 */
export async function prepareApproval(
  call: WecomCall,
  request: WecomRequest,
  trust: Trust,
): Promise<WecomApprovalEvidence> {
  const { operation, parameters } = request;
  ensure(!isText(parameters.mdx) || !WRITE_SCRIPTS.test(parameters.mdx), "WECOM_INVALID_CONTENT");
  // A document link can yield two references, the link and the document's id. The id is what gets
  // verified and labelled, so the link's own entry is dropped.
  const named = resourceReferences(parameters, operation).filter(({ kind }) => kind !== "url");
  verifyTargets(request, named, trust);
  const staged = await stageInputs(parameters, call.staging, trust.localPaths);
  const target = await readTarget(call, request);

  // The name that the target has now comes before the one that an earlier read saw.
  const seen = [...trust.references, ...resourceReferences(target, operation)];
  const known = new Map<string, string | undefined>();
  // Later entries win, except that a person's longer name survives: "Li（Sales）" followed by plain
  // "Li" stays "Li（Sales）". An entry without a label keeps the earlier one.
  for (const entry of seen) known.set(referenceKey(entry), labelOf(entry, known.get(referenceKey(entry))));
  const labels = new Map<string, string>();
  for (const reference of named) {
    const { id, kind } = reference;
    // A chat is looked up afresh, and chatLabel throws if it is not listed, so a remembered name
    // cannot stand in for it. Other kinds use the known name, and a document can fall back on its
    // title or link.
    const label =
      (kind === "chat_id" && (await chatLabel(call, id))) ||
      known.get(referenceKey(reference)) ||
      (kind === "document" && documentLabel(request, target));
    ensure(label, "WECOM_TARGET_LABEL_REQUIRED");
    labels.set(id, label);
  }

  for (const [id, name] of await repliedPeople(call, parameters)) labels.set(id, name);

  const preview = [
    ...Object.keys(staged.files).map((path) => basename(path)),
    ...textsUnder(parameters, NAME_KEYS),
    ...(await contentsOf(operation, staged.parameters)),
    ...(ACL_SETTERS.includes(operation) ? [aclSetterPreview(request, labels)] : []),
  ];
  return {
    files: staged.files,
    ...targetFingerprint(operation, target),
    labels: Object.fromEntries(labels),
    preview: preview.join("\n\n").slice(0, MAX_PREVIEW_LENGTH),
  };
}

function verifyTargets({ operation, parameters }: WecomRequest, named: WecomResourceReference[], trust: Trust): void {
  if (operation.startsWith("smartpage.")) {
    // A url takes precedence over docid. With neither, the id is an empty string and passes both
    // checks, while a url for which smartpageIdOf returns null is refused.
    const documentId = parameters.url ? smartpageIdOf(parameters.url) : String(parameters.docid ?? "");
    ensure(documentId !== null, "WECOM_INVALID_INPUT");
    ensure(!documentId.startsWith("b1_"), "WECOM_READ_ONLY_RESOURCE");
  }
  // An expired reference no longer permits a write, though prepareApproval may still take a name
  // from it.
  const remembered = new Set(trust.references.filter(isRecent).map(referenceKey));
  for (const reference of named) {
    // A chat is looked up among the bot's own.
    if (reference.kind === "chat_id") continue;
    // A typed id carries no kind, so it is compared by id alone. A remembered one must match in
    // kind too: page_id:7 does not vouch for document:7.
    const isKnown = trust.typedIds.includes(reference.id) || remembered.has(referenceKey(reference));
    ensure(isKnown, "WECOM_TARGET_NOT_VERIFIED");
  }
}

function documentLabel({ operation, parameters: { url } }: WecomRequest, target: unknown): string | undefined {
  const isWholeDocument = DOCUMENT_EDITS.test(operation) || operation.startsWith("smartpage.");
  return [isWholeDocument && readableDocumentLabel(membersOf(target)), url].find(isNonBlank);
}

async function chatLabel(call: WecomCall, chatId: string): Promise<string> {
  const user = membersOf(await invoke(call, "identity.whoami"));
  if (userKeys.some((key) => user[key] === chatId)) return String(user.name ?? user.user_name ?? "当前授权人");
  const { sessions } = membersOf(await invoke(call, "message.aibot.sessions.list"));
  const name = recordsOf(sessions).find(({ chat_id }) => chat_id === chatId)?.chat_name;
  // verifyTargets skips chats, so this check takes its place: a chat absent from the bot's
  // sessions, or listed without a name, stops the request.
  ensure(isNonBlank(name), "WECOM_TARGET_NOT_VERIFIED");
  return name;
}

/** A reply to all names none of those who get it, so the mail that it answers has to. */
async function repliedPeople(call: WecomCall, { reply }: Json): Promise<[id: string, name: string][]> {
  const { last_mail_id: id, reply_all: repliesToAll } = membersOf(reply);
  if (!repliesToAll) return [];
  const [mail] = recordsOf(membersOf(await invoke(call, "mail.get", { mail_ids: [id] })).mail_list);
  ensure(mail && !mail.errcode, "WECOM_TARGET_NOT_VERIFIED");
  // Who is named in its text gets nothing.
  const { content: _, file_path: __, subject: ___, ...details } = mail;
  const colleagues = resourceReferences(details, "mail.get").filter(({ kind }) => kind === "person");
  const people = colleagues.map(({ id, label = "已选成员" }): [string, string] => [id, label]);
  // Keeps one person from being listed twice. An address counts as named if it is somebody's id or
  // name, or the detail that personLabel puts in brackets.
  const isNamed = (address: string) =>
    people.some(([id, name]) => [id, name].includes(address) || name.endsWith(`（${address}）`));
  // An address may sit inside a longer text: "Ann <a@b>, c@d" gives a@b and c@d. The lookbehind
  // lets a match start only where a run of characters starts, which spares a long text without @ a
  // new attempt at each character.
  const addresses = leavesOf(details).flatMap(([, value]) =>
    isText(value) ? (value.match(/(?<![^\s@,;<>])[^\s@,;<>]+@[^\s@,;<>]+/g) ?? []) : [],
  );
  return [...people, ...addresses.filter((one) => !isNamed(one)).map((one): [string, string] => [one, one])];
}

function contentsOf(operation: string, staged: Json): Promise<string[]> {
  const textFile = operation === "mail.send" ? /\.(?:md|txt|html?)$/i : /\.(?:md|txt)$/i;
  const isTextFile = (path: string) => textFile.test(path) && !DOCUMENT_MEDIA_UPLOADS.has(operation);
  // Files are read up to about 48,000 bytes for a preview of 12,000 characters. UTF-8 needs at
  // most three bytes per unit of string length, so this is enough, and a character split at the
  // end of the read falls beyond the cut.
  const contents = leavesOf(staged).flatMap(([key, value]): (string | Promise<string>)[] => {
    if (!isText(value)) return [];
    // However long the file is, the card shows no more than its beginning.
    if (key === "file_path")
      return isTextFile(value) ? [text(createReadStream(value, { end: 4 * MAX_PREVIEW_LENGTH }))] : [];
    return CONTENT_KEYS.test(key) ? [value] : [];
  });
  return Promise.all(contents);
}

function aclSetterPreview({ operation, parameters }: WecomRequest, labels: Map<string, string>): string {
  const { docid: _, add_member_list: list, ...rules } = parameters;
  const members = recordsOf(membersOf(list).items).map(
    ({ userid, user_auth }) => `${labels.get(String(userid)) ?? "已选成员"} -> ${user_auth}`,
  );
  const settings = Object.entries(rules).map(([key, value]) => `${key}=${value}`);
  const change =
    operation === "doc.members.update" ? `指定成员权限：${members.join("；")}` : `指定访问规则：${settings.join("；")}`;
  // Being last in the preview, the disclosure may be cut off there. buildWecomApprovalDetail then
  // adds it as a line of its own.
  return `${change}\n${ACL_READBACK_DISCLOSURE}`;
}
