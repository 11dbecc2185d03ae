// A small real project for the agent to repair: a git repository whose test fails for two reasons in one file.
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

export const brokenSource = `export function total(prices) {
  return prices.reduce((sum, price) => sum - price, 0);
}

export function average(prices) {
  return total(prices);
}
`;

/** The second one still applies after it was made, so a repeated write shows in the file. */
export const repairs = [
  { old_string: "sum - price", new_string: "sum + price" },
  { old_string: "return total(prices)", new_string: "return total(prices) / prices.length" },
];

export const repairedSource = repairs.reduce(
  (text, edit) => text.replace(edit.old_string, edit.new_string),
  brokenSource,
);

const test = `import { appendFileSync } from "node:fs";
import { average, total } from "./prices.mjs";

const outcome = total([2, 4]) === 6 && average([2, 4]) === 3 ? "passed" : "failed";
appendFileSync("runs.log", outcome + "\\n");
console.log("1 test " + outcome);
process.exitCode = outcome === "passed" ? 0 : 1;
`;

export interface SampleProject {
  path: string;
  source(): string;
  /** How each run of the test has ended, oldest first. */
  runs(): string[];
  git(...args: string[]): string;
}

export function createSampleProject(path: string): SampleProject {
  const files = { "prices.mjs": brokenSource, "check.mjs": test, ".gitignore": "runs.log\n", "runs.log": "" };
  mkdirSync(path, { recursive: true });
  for (const [name, text] of Object.entries(files)) writeFileSync(join(path, name), text);

  const read = (name: string) => readFileSync(join(path, name), "utf8");
  const git = (...args: string[]) => execFileSync("git", args, { cwd: path, encoding: "utf8" }).trim();
  git("init", "--quiet", "--initial-branch=main");
  git("config", "user.name", "Sample");
  git("config", "user.email", "sample@example.com");
  git("add", ".");
  git("commit", "--quiet", "--message=Add up prices");
  return { path, git, source: () => read("prices.mjs"), runs: () => read("runs.log").split("\n").filter(Boolean) };
}
