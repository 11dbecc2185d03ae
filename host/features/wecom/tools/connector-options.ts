/*
 * Works out which files, ids and links of a request the user's prompt and the tool context vouch
 * for, and adds them to the base options. Links are taken from the prompt first, because both the
 * ids in the request's links and its document ids are matched against them. Files and ids are
 * limited to those that the request uses, whereas the typed links are passed on in full. A hash of
 * the request goes along as its fingerprint.
 */
import type { ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import { wecomHosts } from "../../../../shared/wecom/hosts.ts";
import { mentionsExactPath, scanExistingExplicitLocalFilePaths } from "../../../agent/policy/prompt-paths.ts";
import type { WecomExecutionOptions } from "../connector/records.ts";
import { type Json, textsUnder } from "../json.ts";
import { isResourceHost, wecomDocumentIdFromOfficialUrl } from "../targets/document-links.ts";
import { canonicalWecomRequestHash } from "./request-hash.ts";

/** Adds what the user's own words allow: the ids and links that they typed, and the files that they named. */
export function wecomConnectorOptions(
  request: Json,
  { currentPrompt: prompt, attachmentPaths, trustedPaths = [] }: ToolPolicyContext,
  base: WecomExecutionOptions,
): WecomExecutionOptions {
  const under = (keys: RegExp) => textsUnder(request.parameters, keys);
  const userFiles = [...attachmentPaths, ...scanExistingExplicitLocalFilePaths(prompt).paths, ...trustedPaths];
  const typedLinks = linksIn(prompt);
  const typedUrls = new Set(typedLinks.map(({ href }) => href));
  const linkedIds = under(/^url$/)
    .flatMap((link) => URL.parse(link) ?? [])
    .filter(({ href, hostname }) => typedUrls.has(href) && hostname !== wecomHosts.drive)
    .flatMap(({ pathname }) => pathname.split("/").findLast(Boolean) ?? []);
  // This pattern fits "id" and "chat_id" but not "docid". Document ids come from the typed links
  // below, or from a link whose last path segment is the id.
  const typedIds = [...under(/(?:^|_)id$/i), ...linkedIds].filter((id) => standsAlone(id, prompt));
  const typedDocuments = typedLinks
    .flatMap((link) => wecomDocumentIdFromOfficialUrl(link) ?? [])
    .filter((id) => under(/^docid$/).includes(id));
  return {
    ...base,
    allowedLocalPaths: under(/^file_path$/).filter(
      (path) => userFiles.includes(path) || mentionsExactPath(prompt, path),
    ),
    trustedResourceIds: [...new Set([...typedIds, ...typedDocuments])],
    trustedResourceUrls: [...typedUrls],
    requestFingerprint: canonicalWecomRequestHash(request),
  };
}

/** A Chinese sentence goes on right after a link, without a blank. */
const linksIn = (prompt: string): URL[] =>
  (prompt.match(/https:\/\/[^\s<>"`，。；！？、）]+/gi) ?? [])
    .flatMap((link) => URL.parse(link.replace(/[),.;:!?]+$/, "")) ?? [])
    .filter(isResourceHost);

function standsAlone(id: string, prompt: string): boolean {
  // An empty id is not searched for, as it would be found everywhere. The search goes on after a
  // hit inside a longer word: for "ab1" in "xab1 ab1" the first hit fails and the second counts.
  for (let at = id ? prompt.indexOf(id) : -1; at >= 0; at = prompt.indexOf(id, at + 1)) {
    // charAt gives an empty string beyond either end of the prompt, so the edges count as
    // boundaries. So does a Chinese character, which \w does not match.
    if (!/[\w-]/.test(prompt.charAt(at - 1) + prompt.charAt(at + id.length))) return true;
  }
  return false;
}
