// From what a failed command says it misses to a name that can be installed. The output is not to be trusted: a name
// that could be read as an option or a path comes out empty.
import { isBuiltin } from "node:module";
import { win32 } from "node:path";

const pythonDistributions = new Map([
  ["pypdf", "pypdf"],
  ["docx", "python-docx"],
  ["pptx", "python-pptx"],
]);

const NODE_NAME_PIECE = /^[a-z0-9][a-z0-9._~-]*$/;

/** A failing build prints whole bundles in a line, so no pattern reads the rest of a line from each of its letters. */
const commandNotFound = [
  /command not found: (\S+)/i,
  /(?<![^\s:])([^\s:]+): command not found/i,
  /^(?:\S*\/)?sh: (?:\d+: )?([^\s:]+): not found/m,
  /'([^'\r\n]{1,500})' is not recognized as/i,
  /无法将“([^“”]+)”项识别为/,
  /'([^'\r\n]{1,500})' 不是内部或外部命令/,
];

export function normalizePythonPackageName(moduleName: string): string {
  const name = moduleName.trim();
  return /^\w/.test(name) ? (pythonDistributions.get(name.toLowerCase()) ?? name) : "";
}

export function normalizeNodePackageName(specifier: string): string {
  const text = specifier.trim();
  const pieces = text.split("/");
  if (isBuiltin(text) || text.includes("\\") || pieces.some((piece) => ["", ".", ".."].includes(piece))) return "";
  const [first = "", second = ""] = pieces;
  if (!first.startsWith("@")) return NODE_NAME_PIECE.test(first) ? first : "";
  return NODE_NAME_PIECE.test(first.slice(1)) && NODE_NAME_PIECE.test(second) ? `${first}/${second}` : "";
}

/** A program's bare name in lower case; every Python is "python". */
export function normalizeExecutableName(executable: string): string {
  return win32
    .basename(executable.trim().replace(/^["']|["']$/g, ""))
    .toLowerCase()
    .replace(/\.(exe|cmd|bat|ps1)$/, "")
    .replace(/^python3$/, "python");
}

/** The program that a shell says it cannot find. */
export function extractMissingCommandName(output: string): string | null {
  return commandNotFound.map((message) => message.exec(output)?.[1]).find(Boolean) ?? null;
}

export function classifyMissingCliFromOutput(output: string, executable: string): string | null {
  const name = extractMissingCommandName(output) ?? (/enoent|failed to start/i.test(output) ? executable : "");
  return normalizeExecutableName(name) || null;
}
