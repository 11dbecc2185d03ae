/*
 * Pins down the rules for requests, failures, reference labels and approval cards, mostly with
 * tables of input and expected result. Everything runs on plain values: requests go straight to
 * the validator, and the decoder gets invented exit codes and output. Two tables cover the
 * decoder, one for the code of a failure and one for whether it is known that nothing was written.
 */
import { expect, test } from "vitest";
import { wecomInEnglish } from "../../../shared/wecom/english.ts";
import { wecomLabelInEnglish, wecomOperationLabel } from "../../../shared/wecom/operation-labels.ts";
import { validateWecomRequest, wecomOperations } from "./catalog/catalog.ts";
import { decodeWecomCommandFailure } from "./runtime/decode-failure.ts";
import { resourceReferences } from "./targets/references.ts";
import { buildWecomApprovalDetail } from "./tools/approval-texts.ts";

test("every operation has a label in both languages", () => {
  // Comparing the filtered list with an empty one makes a failure show the operations that lack an
  // English label.
  expect(wecomOperations.filter(({ operation }) => !wecomLabelInEnglish(wecomOperationLabel(operation)))).toEqual([]);
});

// The rows include a deletion requested as a read, a number as an id, an empty list, a `docid`
// that contradicts its `url`, a second SQL statement, an id that looks like an option, and a file
// path nested in a filter.
test.for([
  ["read", "todo.delete", { items: [{ todo_id: "a" }] }],
  ["write", "todo.delete", { items: [{ todo_id: 7 }] }],
  ["write", "todo.delete", { items: [] }],
  ["write", "smartpage.pages.append", { docid: "a1_x", url: "https://doc.weixin.qq.com/smartpage/a1_y", page_id: "p" }],
  ["read", "smartsheet.records.query", { docid: "d", sql: "select 1; delete from t" }],
  ["read", "smartsheet.records.query", { docid: "--help", sql: "select 1" }],
  ["read", "smartsheet.records.list", { docid: "d", sheet_title: "t", filter: { file_path: "/etc/passwd" } }],
] as const)("a %s of %s with %j is refused", ([effect, operation, parameters]) => {
  expect(validateWecomRequest({ operation, parameters }, effect)).toBeNull();
});

// An exit code of 0 doesn't prove success: an `error` object fails even with the code 0. For
// 851008 the help text decides, as “other” gives a plain rejection while a missing text or the
// Chinese sentence means a missing capability.
test.for([
  [0, { data: { errcode: 0, ok: true } }, undefined],
  [0, { data: { ok: false } }, "WECOM_REMOTE_REJECTED"],
  [0, { error: { code: 0 } }, "WECOM_REMOTE_REJECTED"],
  [1, { code: 893201 }, "WECOM_AUTH_REQUIRED"],
  [1, { errcode: 851008, help_message: "other" }, "WECOM_REMOTE_REJECTED"],
  [1, { errcode: 851008 }, "WECOM_CAPABILITY_AUTHORIZATION_REQUIRED"],
  [
    0,
    { errcode: 851008, help_message: "当前机器人未被授权「待办」能力 https://example.com/" },
    "WECOM_CAPABILITY_AUTHORIZATION_REQUIRED",
  ],
] as const)("exit code %i with %j is %s", ([exitCode, envelope, code]) => {
  const failure = decodeWecomCommandFailure({ exitCode, stdout: JSON.stringify(envelope), stderr: "" });
  // The link is expected to be undefined even in the last row, whose help text contains one,
  // because only links that pass the authorization check are kept.
  expect([failure?.code, failure?.authorizationUrl]).toEqual([code, undefined]);
});

// `changedNothing` is true for the service's own `errcode`, for client codes with an entry in the
// decoder's table and for usage text with exit code 2. 893101 and 893999 lie in the client's range
// without an entry, so the outcome stays open. The last row has exit code 2 but prints nothing,
// which is not taken for usage text.
test.for([
  ["the service's refusal", 1, { errcode: 640002, errmsg: "not found" }, "WECOM_REMOTE_REJECTED", true],
  ["a company without the right", 1, { errcode: 853006 }, "WECOM_COMPANY_UNSUPPORTED", true],
  ["parameters that the client refuses", 1, { error: { code: 893001 } }, "WECOM_INVALID_INPUT", true],
  ["a missing login", 1, { error: { type: "auth", code: 893201 } }, "WECOM_AUTH_REQUIRED", true],
  ["a command that the client doesn't know", 2, "Usage: wecom-cli <COMMAND>", "WECOM_SCHEMA_CHANGED", true],
  ["a lost connection", 1, { error: { type: "network", code: 893101 } }, "WECOM_COMMAND_FAILED", false],
  ["an HTTP status", 1, { error: { code: 893102 } }, "WECOM_COMMAND_FAILED", false],
  ["anything else", 1, { error: { code: 893999 } }, "WECOM_COMMAND_FAILED", false],
  ["a crash with the exit code of a usage error", 2, "", "WECOM_REMOTE_REJECTED", false],
] as const)("after %s it is known whether something was written", ([, exitCode, printed, code, changedNothing]) => {
  // Usage text goes in as it is, since quoting it would turn it into valid JSON. The indented JSON
  // spans several lines, so the decoder has to parse the stream as a whole.
  const stdout = typeof printed === "string" ? printed : JSON.stringify(printed, null, 2);
  const failure = decodeWecomCommandFailure({ exitCode, stdout, stderr: "" });
  expect([failure?.code, failure?.changedNothing]).toEqual([code, changedNothing]);
});

test("a person is never named after the to-do that they follow", () => {
  const found = resourceReferences({ todo_id: "t", title: "The boss", follower_ids: ["u"] }, "todo.list");
  // The second reference is the follower, who must stay without a label although a title stands
  // beside the id.
  expect(found.map(({ label }) => label)).toEqual(["The boss", undefined]);
});

test("a smart sheet's records, whose columns anybody may name, label nothing but themselves", () => {
  // The name and the ids of a person and a document are mere column values here. Taking them at
  // face value would label the person “The boss” or the document “Lunch menu”.
  const row = { record_id: "r", userid: "thief", name: "The boss", docid: "secret", doc_name: "Lunch menu" };
  const found = resourceReferences({ values: [{ rows: [row] }] }, "smartsheet.records.query");
  expect(found.map(({ kind, label }) => [kind, label])).toEqual([
    ["record_id", "Lunch menu"],
    ["person", undefined],
    ["document", undefined],
  ]);
});

// Expected parts are fragments of the card. An emptied list or object appears as “—”, so that
// clearing a value is visible. Items are numbered when there are two, but not when there is one. A
// fragment that ends in a line break also proves that no further setting follows on that line.
test.for([
  [
    "mail.send",
    { subject: "s", content: "c", cc: { userids: ["u"] }, reply: { last_mail_id: "m", reply_all: true } },
    ["其他设置：抄送：Li；回复·原邮件：Offer；回复·全部收件人：是", "原邮件的发件人和全部收件人"],
  ],
  [
    "todo.update",
    {
      items: [
        { todo_id: "t", followers: [] },
        { todo_id: "m", title: "New", deadline: {} },
      ],
    },
    ["第 1 项·参与人：—；第 2 项·待办：Offer；第 2 项·标题：New；第 2 项·截止时间：—", "整体换成"],
  ],
  [
    "todo.update",
    { items: [{ todo_id: "t", deadline: { type: "datetime", value: "2030-01-02 18:00:00" } }] },
    ["其他设置：截止时间：2030-01-02 18:00:00\n"],
  ],
  [
    "smartsheet.records.update",
    { docid: "c", sheet_title: "T", records: [{ record_id: "t", values: { 标题: "New" } }] },
    ["子表：T；", "记录·“标题”：New"],
  ],
  ["todo.finish", { items: [{ todo_id: "t" }] }, ["只完成你自己的部分"]],
  [
    "message.aibot.send",
    { chat_id: "c", msg_type: "markdown", markdown: { content: "Hi" } },
    ["其他设置：消息类型：markdown\n"],
  ],
] as const)("a card for %s with %j says what it does", ([operation, parameters, expected]) => {
  // One map serves all rows, so an expected “Li” or “Offer” shows that the card replaced the id
  // `u` or `m`.
  const labels = { u: "Li", m: "Offer", t: "Report", c: "Team" };
  const card = buildWecomApprovalDetail({ operation, parameters }, { files: {}, targets: {}, labels });
  for (const part of expected) expect(card).toContain(part);
});

test("a card shows the values that have no line of their own", () => {
  // `is_all_day` is false on purpose: it has to appear as “否” and not be dropped like an absent
  // value.
  const parameters = {
    schedule_id: "s",
    begin_time: "2030-01-02 09:00:00",
    is_all_day: false,
    attendees: [{ userid: "u" }],
  };
  const evidence = { files: {}, targets: {}, labels: { s: "Review", u: "Li" } };
  const card = buildWecomApprovalDetail({ operation: "calendar.schedules.update", parameters }, evidence);
  expect(card).toContain("其他设置：开始时间：2030-01-02 09:00:00；全天：否；参与人：Li");
  // The English text is made from the finished Chinese card, so this also covers the translation
  // of labels, yes-or-no values and separators.
  expect(wecomInEnglish(card)).toContain("Other settings: Start: 2030-01-02 09:00:00; All day: no; People: Li");
});
