import { expect, test } from "vitest";
import { wecomLabelInEnglish, wecomOperationLabel } from "../../../shared/wecom/operation-labels.ts";
import { validateWecomRequest, wecomOperations } from "./catalog/catalog.ts";
import { decodeWecomCommandFailure } from "./runtime/decode-failure.ts";
import { resourceReferences } from "./targets/references.ts";
import { buildWecomApprovalDetail } from "./tools/approval-texts.ts";

test("every operation has a label in both languages", () => {
  expect(wecomOperations.filter(({ operation }) => !wecomLabelInEnglish(wecomOperationLabel(operation)))).toEqual([]);
});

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

test.for([
  [0, { data: { errcode: 0, ok: true } }, undefined],
  [0, { data: { ok: false } }, "WECOM_REMOTE_REJECTED"],
  [0, { error: { code: 0 } }, "WECOM_REMOTE_REJECTED"],
  [1, { code: 893201 }, "WECOM_AUTH_REQUIRED"],
  [1, { errcode: 851008, help_message: "other" }, "WECOM_REMOTE_REJECTED"],
  [
    0,
    { errcode: 851008, help_message: "当前机器人未被授权「待办」能力 https://example.com/" },
    "WECOM_CAPABILITY_AUTHORIZATION_REQUIRED",
  ],
] as const)("exit code %i with %j is %s", ([exitCode, envelope, code]) => {
  const failure = decodeWecomCommandFailure({ exitCode, stdout: JSON.stringify(envelope), stderr: "" });
  expect([failure?.code, failure?.authorizationUrl]).toEqual([code, undefined]);
});

test("a person is never named after the to-do that they follow", () => {
  const found = resourceReferences({ todo_id: "t", title: "The boss", follower_ids: ["u"] }, "todo.list");
  expect(found.map(({ label }) => label)).toEqual(["The boss", undefined]);
});

test("a smart sheet's records, whose columns anybody may name, label nothing but themselves", () => {
  const row = { record_id: "r", userid: "thief", name: "The boss", docid: "secret", doc_name: "Lunch menu" };
  const found = resourceReferences({ values: [{ rows: [row] }] }, "smartsheet.records.query");
  expect(found.map(({ kind, label }) => [kind, label])).toEqual([
    ["record_id", "Lunch menu"],
    ["person", undefined],
    ["document", undefined],
  ]);
});

test("a card shows the values that have no line of their own", () => {
  const parameters = { schedule_id: "s", begin_time: "2030-01-02 09:00:00", attendees: [{ userid: "u" }] };
  const evidence = { files: {}, targets: {}, labels: { s: "Review", u: "Li" } };
  expect(buildWecomApprovalDetail({ operation: "calendar.schedules.update", parameters }, evidence)).toContain(
    "其他设置：begin_time=2030-01-02 09:00:00；attendees.userid=Li",
  );
});
