/*
 * Decides whether the answer to a write proves that the write took place. assertWriteEvidence runs
 * the operation through a table of patterns, each paired with a test on the answer and, for
 * to-dos, on the request as well. The first matching test that yields something falsy raises
 * WECOM_INVALID_RESPONSE, and an operation that matches no pattern passes.
 */
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import { wecomHosts } from "../../../../shared/wecom/hosts.ts";
import type { WecomRequest } from "../catalog/operation-spec.ts";
import { ensure } from "../errors.ts";
import { type Json, membersOf, recordsOf } from "../json.ts";
import { plainLink, smartpageIdOf } from "./document-links.ts";

const isShort = (value: unknown) => isNonBlank(value) && value.length <= 4000;

/** What the answer to a write must contain before the write counts as done. */
const proofs: [RegExp, (data: Json, parameters: Json) => unknown][] = [
  [
    /^todo\./,
    ({ items }, asked) =>
      Array.isArray(items) &&
      items.length === recordsOf(asked.items).length &&
      items.every((item) => typeof membersOf(item).success === "boolean"),
  ],
  [/^todo\.create$/, ({ items }) => recordsOf(items).every(({ success, todo_id }) => !success || isText(todo_id))],
  [/^smartpage\.(?:import|create)$/, ({ url }) => smartpageIdOf(url)],
  [
    /^(?:(?:doc|sheet|smartsheet)\.import|smartsheet\.create)$/,
    ({ url, docid }) => isText(docid) && plainLink(url)?.host === wecomHosts.document,
  ],
  [/^smart(?:page|sheet)\.(?:images|files)\.upload$/, ({ url }) => isShort(url) && plainLink(url)],
  [/^media\.upload$/, ({ media_id }) => isShort(media_id)],
  [/^meeting\.create$/, ({ meeting_id }) => isNonBlank(meeting_id)],
  [/^calendar\.schedules\.create$/, ({ schedule_id, detail }) => isText(schedule_id ?? membersOf(detail).schedule_id)],
  [/^disk\.files\.upload$/, ({ file_id, file }) => isText(file_id ?? membersOf(file).id)],
  [/^disk\.folders\.create$/, ({ folder_id, folder }) => isText(folder_id ?? membersOf(folder).id)],
];

export function assertWriteEvidence({ operation, parameters }: WecomRequest, data: unknown): void {
  for (const [operations, proves] of proofs) {
    ensure(!operations.test(operation) || proves(membersOf(data), parameters), "WECOM_INVALID_RESPONSE");
  }
}
