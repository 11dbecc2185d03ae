/*
 * Checks which command's output is chosen when finished records and the actions of a working turn
 * compete.
 */
import { expect, test } from "vitest";
import { moment } from "../../../runtime/session-records.fixture.ts";
import { action, run } from "../../../runtime/turn/turn-records.fixture.ts";
import { latestCommandOutput } from "./command-output.ts";

const command = (text: string, stdout?: string) => ({ command: text, executable: "sh", args: [], stdout });

test("the command that runs, or ran last, is shown before the turn's records arrive", () => {
  const earlier = run({ command: "npm install", stdout: "added 3 packages", startedAt: moment(1) });
  const running = action({ status: "running", startedAt: moment(5), command: command("npm test", "12 of 40") });
  // The newest of all, at 9, yet passed over: a command that awaits approval has written nothing.
  // The running one at 5 wins over the record at 1.
  const asked = action({ actionKind: "approval", startedAt: moment(9), command: command("git push") });
  expect(latestCommandOutput([earlier], [])).toContain("added 3 packages");
  expect(latestCommandOutput([earlier], [asked, running])).toMatch(/^npm test\n.*12 of 40/s);
});
