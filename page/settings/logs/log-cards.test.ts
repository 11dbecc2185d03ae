/*
 * Checks the status that a log's card shows for what is recorded now and what is requested, and
 * when the copied report adds a line on a shared folder.
 */
import { expect, test } from "vitest";
import { describeDiagnosticsLogCards, diagnosticsLogCopyLines } from "./log-cards.ts";

test.each([
  ["backend", false, true, "已开启，重启后开始记录"],
  ["backend", true, false, "正在记录"],
  ["evaluation", true, false, "正在记录，重启后关闭"],
  ["evaluation", true, undefined, "正在记录"],
] as const)("the %s log, recording %s and requested %s, reads %s", (id, recording, requested, statusLabel) => {
  expect(describeDiagnosticsLogCards({ logLocations: [{ id, path: "", recording, requested }] })).toMatchObject([
    { statusLabel },
  ]);
});

// The first path names the shell log's folder despite its other case and its trailing backslash,
// so a third line joins the two logs. The second is a folder below it.
test.each([
  ["c:\\LOGS\\", 3],
  ["C:\\Logs\\tasks", 2],
])("beside a task log in %s the report has %i lines on logs", (path, count) => {
  const shell = { id: "shell", path: "C:\\Logs\\shell.log", recording: true } as const;
  expect(diagnosticsLogCopyLines({ logLocations: [shell, { id: "backend", path, recording: false }] })).toHaveLength(
    count,
  );
});
