/*
 * Checks the shortening to four lines, overwritten progress text with colour codes, and blank
 * lines with Windows line ends.
 */
import { expect, test } from "vitest";
import { latestLines } from "./latest-output.ts";

test.each([
  ["a long log", "1\n2\n3\n4\n5\n6\n", "3\n4\n5\n6"],
  ["a progress bar", "Fetching\n 10%\r 60%\r\u001b[32m100%\u001b[0m", "Fetching\n100%"],
  ["blank lines and Windows line ends", "done\r\n\r\n", "done"],
])("the latest lines of %s", (_, output, lines) => expect(latestLines(output)).toBe(lines));
