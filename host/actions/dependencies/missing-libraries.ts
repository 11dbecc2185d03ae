import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ProjectFileReader } from "../../permissions/security/project-files.ts";
import { TRUSTED_PYTHON_IMPORTS, type TrustedPythonPackage } from "../platform/managed-python.ts";
import { defaultCommandOutputResolver } from "../platform/probes.ts";
import type { PythonInstallTarget } from "./python-in-command.ts";

const MAX_SCRIPT_BYTES = 256 * 1024;
const findMissing = `import importlib.util, sys
sys.path.insert(0, sys.argv[1])
print(*[name for name in sys.argv[2:] if not importlib.util.find_spec(name)])`;

/**
 * The well-known libraries that the failed program imports and its Python lacks, so that the user is asked once. Any other
 * name may be a module of the project.
 */
export function missingLibraries(
  { command, stderr }: ExecutionRecord,
  { executable, packagesPath = "" }: PythonInstallTarget,
  read: ProjectFileReader,
): TrustedPythonPackage[] {
  const [, script] = /^ *File "([^"<>]+)"/m.exec(stderr) ?? [];
  const source = script ? read(script, MAX_SCRIPT_BYTES).bytes?.toString() : "";
  const imports = `${command}\n${source}`.match(/^[ \t]*(?:from|import)[ \t].*/gm) ?? [];
  const libraryOf = (name: string) => TRUSTED_PYTHON_IMPORTS.get(name.toLowerCase());
  const names = new Set(imports.flatMap((line) => line.match(/\w+/g) ?? []).filter(libraryOf));
  if (names.size === 0) return [];
  const answer = defaultCommandOutputResolver(executable, ["-c", findMissing, packagesPath, ...names]) ?? "";
  return answer.split(" ").flatMap((name) => libraryOf(name) ?? []);
}
