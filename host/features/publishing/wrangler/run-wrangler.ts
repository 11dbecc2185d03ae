import { devNull } from "node:os";
import { type CommandOptions, type CommandResult, runCommand } from "./run-command.ts";
import { assertWranglerRuntimeCompatible, type Wrangler } from "./runtime.ts";

/** Makes a packaged application's executable run as a plain script runtime. In a checkout the executable is node. */
const SCRIPT_RUNTIME_SWITCH = "CORVANTA_RUN_AS_NODE";
const USER_CREDENTIAL = /^(?:CLOUDFLARE|CF)_(?:API_TOKEN|API_KEY|EMAIL|ACCOUNT_ID)$/i;

export class CloudflareAuthorizationRequiredError extends Error {
  constructor() {
    super("Cloudflare 授权已失效，请先完成授权。");
  }
}

export function buildWranglerSpawn(
  wrangler: Wrangler,
  subcommand: string | string[],
): { command: string; args: string[]; env: NodeJS.ProcessEnv } {
  assertWranglerRuntimeCompatible(wrangler);
  const args = ["-r", wrangler.launcherPath, wrangler.cliPath, subcommand].flat();
  // Wrangler asks git about the folder it runs in. A project's repository can name programs that git then starts, its
  // commit message would be sent along, and any branch but "main" would turn the deployment into a preview.
  const env = { ...environmentOf(wrangler), [SCRIPT_RUNTIME_SWITCH]: "1", GIT_DIR: devNull };
  return { command: process.execPath, args, env };
}

function environmentOf({ credentials, settings }: Wrangler): NodeJS.ProcessEnv {
  if (credentials === undefined) return process.env;
  if (credentials === null) throw new CloudflareAuthorizationRequiredError();
  return {
    ...Object.fromEntries(Object.entries(process.env).filter(([name]) => !USER_CREDENTIAL.test(name))),
    CLOUDFLARE_API_TOKEN: credentials.apiToken,
    CLOUDFLARE_ACCOUNT_ID: credentials.accountId,
    CLOUDFLARE_API_BASE_URL: settings.apiBase,
    WRANGLER_API_ENVIRONMENT: "production",
    WRANGLER_LOG_SANITIZE: "true",
    WRANGLER_SEND_METRICS: "false",
    CI: "true",
  };
}

export async function runWranglerCommand(
  wrangler: Wrangler,
  subcommand: string[],
  options: Pick<CommandOptions, "cwd" | "timeoutMs" | "onStdoutLine"> = {},
): Promise<CommandResult> {
  const current = wrangler.renewCredentials
    ? { ...wrangler, credentials: await wrangler.renewCredentials() }
    : wrangler;
  const { command, args, env } = buildWranglerSpawn(current, subcommand);
  return runCommand(command, args, { ...options, env, secret: current.credentials?.apiToken, signal: wrangler.signal });
}
