// Searches a project with Windows' own separators, and reads what a program prints in a Chinese Windows' code page.
import assert from "node:assert/strict";
import { buildGlobSearchSuggestion, buildGrepSearchSuggestion } from "../../host/actions/local/search-commands.ts";
import { runProgram } from "../../host/core/programs/run-program.ts";

const [project = ""] = process.argv.slice(2);
/**
 * Errors follow the output in one string, so a failed match below also shows what the program
 * complained of.
 */
const run = async (executable: string, args: string[]) => {
  const { stdout, stderr } = await runProgram(executable, args, { cwd: project, timeoutMs: 60_000 });
  return stdout + stderr;
};

for (const { executable, args } of [
  buildGlobSearchSuggestion("src\\**\\*.txt", project),
  buildGlobSearchSuggestion(`${project}\\src\\**\\*.txt`, project),
  buildGrepSearchSuggestion("growth", "src\\**\\*.txt", project),
]) {
  // Each separator must be a backslash, for the relative pattern, the absolute one and the content
  // search alike.
  assert.match(await run(executable, args), /\\src\\north\\growth\.txt/);
}

/**
 * Two bytes for each of the eleven characters below, then 0a for the line break.
 */
const bytes = "cfb5cdb3d5d2b2bbb5bdd6b8b6a8b5c4cec4bcfea1a30a";
assert.equal(
  await run(process.execPath, ["-e", `process.stdout.write(Buffer.from("${bytes}", "hex"))`]),
  "系统找不到指定的文件。\n",
);
