/*
 * Turns the path of an editor checkout into the command, arguments, folder and environment that
 * start it, without starting anything. The checks come first, so a returned launch has an absolute
 * root, a package.json and a script to run.
 */
import { existsSync, readFileSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import { hostPlatform } from "../../../core/platform.ts";

export interface DravelleLaunch {
  command: string;
  args: string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
}

/** How the editor is started from its checkout. It then serves only this machine. */
export function resolveDravelleLaunch(
  root: string,
  { platform = hostPlatform(), env = process.env }: { platform?: NodeJS.Platform; env?: NodeJS.ProcessEnv } = {},
): DravelleLaunch {
  if (!isAbsolute(root)) throw new Error("Dravelle root must be an absolute path");
  const packageFile = join(root, "package.json");
  if (!existsSync(packageFile)) throw new Error("Dravelle root is missing package.json");
  const description: unknown = JSON.parse(readFileSync(packageFile, "utf8"));
  const scripts = isRecord(description) && isRecord(description.scripts) ? description.scripts : {};
  // `dev:isolated` wins when both scripts exist; a blank one counts as absent.
  const script = ["dev:isolated", "dev"].find((name) => isNonBlank(scripts[name]));
  if (!script) throw new Error("Dravelle checkout has no dev:isolated or dev script");

  // From `node --watch server/main.mjs` this takes `server/main.mjs`. A script such as `vite`
  // matches nothing, and then no file is checked.
  const [, file] = /\b(?:node|python3?|bash|sh)(?:\s+-\S+)*\s+([^\s&|-][^\s&|]*)/.exec(String(scripts[script])) ?? [];
  if (file && !existsSync(join(root, file))) throw new Error(`Dravelle checkout is incomplete: missing ${file}`);

  // Placed after the spread, so inherited values can't change the host or port.
  const runner = { cwd: root, env: { ...env, DRAVELLE_MCP_HOST: "127.0.0.1", DRAVELLE_MCP_PORT: "5199" } };
  // On Windows npm is a batch file, which needs the command interpreter to run it.
  return platform === "win32"
    ? { command: env.ComSpec || "cmd.exe", args: ["/d", "/s", "/c", `npm run ${script}`], ...runner }
    : { command: "npm", args: ["run", script], ...runner };
}
