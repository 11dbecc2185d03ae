import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { running, startThread } from "../../permissions/approvals/approvals.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";

vi.setConfig({ testTimeout: 40_000 });

/** An interpreter that misses a package until its pip has been asked for it. */
const python = `#!/bin/sh
installed=$(dirname "$0")/installed
case "$*" in
  -c*) echo '{"cacheTag": "cpython-312", "machine": "arm64"}' ;;
  "-m pip install "*tabulate) touch "$installed" ;;
  *) [ -e "$installed" ] && echo "3 rows" && exit; echo "ModuleNotFoundError: No module named 'tabulate'" >&2; exit 1 ;;
esac
`;

test("a package that the model's script misses is installed once the user agrees, and the script runs again", {
  tags: "posix",
}, async () => {
  const interpreter = join(createTestFolder(), "python3");
  writeFileSync(interpreter, python, { mode: 0o755 });
  const thread = await startThread({ files: { "report.py": "import tabulate" } });
  await thread.ask("Make the report", running(`${interpreter} report.py`), { text: "It has 3 rows." });
  await thread.approve();
  expect(thread.approval()?.title).toBe("Install Python dependency: tabulate");
  await thread.approve();
  expect(thread.toolResults()).toEqual([expect.stringContaining("3 rows")]);
  expect([thread.answer(), thread.approval(), thread.statuses()]).toEqual(["It has 3 rows.", null, ["completed"]]);
});
