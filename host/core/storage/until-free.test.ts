/*
 * Runs both retry loops against a stub that throws a chosen error code a set number of times. The
 * platform is passed in, so the outcome is the same on any machine.
 */
import { expect, test } from "vitest";
import { untilFree, untilFreeSync } from "./until-free.ts";

/** A file that its reader lets go of after some tries. */
function held(code: string, tries: number) {
  return () => {
    // With 3 tries the count goes to 2, 1 and 0, which throw, then to -1: the fourth call
    // succeeds.
    tries -= 1;
    if (tries >= 0) throw Object.assign(new Error(`${code}: rename`), { code });
  };
}

test.each(["EPERM", "EACCES", "EBUSY"])("a file that is read (%s) is replaced once it is free", async (code) => {
  await untilFree(held(code, 3), "win32");
  untilFreeSync(held(code, 3), "win32");
});

test("other failures, and a refusal for good, are told at once", async () => {
  await expect(untilFree(held("ENOSPC", 1), "win32")).rejects.toThrow("ENOSPC");
  await expect(untilFree(held("EACCES", 1), "darwin")).rejects.toThrow("EACCES");
  expect(() => untilFreeSync(held("EPERM", 1), "darwin")).toThrow("EPERM");
});
