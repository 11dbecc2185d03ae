// The application's own Python programs. A suggestion only names its script: the file exists for the time of a run, so
// nothing is left behind by a suggestion that never runs, and nobody can alter it while an approval waits.
import { randomUUID } from "node:crypto";
import { readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";

const programs = {
  "scan-pdf-directory": { scriptPrefix: "quenvara-pdf-scan-", module: "pdf_scan" },
  "resume-school-ranking": { scriptPrefix: "quenvara-resume-school-ranking-", module: "resume_school_ranking" },
};

const SOURCE_FOLDER = join(import.meta.dirname, "../../../resources/python");

// Python looks for modules beside a script first, and anybody may write to the temporary folder. Having been read, the
// script deletes itself, in case the host doesn't live to do it.
const PREAMBLE = "import sys\nsys.path.pop(0)\nimport os\nos.remove(__file__)\n";

export function newPythonScriptPath(action: keyof typeof programs): string {
  return join(tmpdir(), `${programs[action].scriptPrefix}${randomUUID()}.py`);
}

/** The script of a suggestion that runs one of the application's own programs; else null. */
export function temporaryPythonScriptPathFromSuggestion({ id, args: [script] }: CommandSuggestion): string | null {
  if (!script || !Object.keys(programs).some((action) => id.startsWith(`${action}-`))) return null;
  const path = resolve(script);
  return dirname(path) === resolve(tmpdir()) && programOf(path) ? path : null;
}

/** Puts the suggestion's script in place; does nothing for any other command. */
export async function writeTemporaryPythonScript(suggestion: CommandSuggestion): Promise<void> {
  const path = temporaryPythonScriptPathFromSuggestion(suggestion);
  const program = path && programOf(path);
  if (!program) return;
  const source = PREAMBLE + (await bundle(program.module));
  await rm(path, { force: true });
  await writeFile(path, source, { flag: "wx", mode: 0o600 });
}

export async function cleanupTemporaryPythonScript(suggestion: CommandSuggestion): Promise<void> {
  const path = temporaryPythonScriptPathFromSuggestion(suggestion);
  // A script that can't be removed is left to the system's own sweep of the folder.
  if (path) await rm(path, { force: true }).catch(() => {});
}

function programOf(path: string) {
  const name = basename(path);
  return Object.values(programs).find(({ scriptPrefix }) => new RegExp(`^${scriptPrefix}.+\\.py$`).test(name));
}

/** A module's text with each `from corvanta_… import …` line replaced by that module's own. */
async function bundle(module: string): Promise<string> {
  const pieces = (await readFile(join(SOURCE_FOLDER, `${module}.py`), "utf8")).split(
    /^from (corvanta_\w+) import .*$/m,
  );
  return (await Promise.all(pieces.map((piece, index) => (index % 2 ? bundle(piece) : piece)))).join("");
}
