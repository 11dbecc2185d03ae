// Feishu on the loopback address: the service behind the practice client, and the page on which its user approves.
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import type { Answer } from "../gateway/answer.ts";
import { packClient, writeLauncher } from "../outside-clients/pack-client.ts";
import { startLoopbackServer } from "../practice/loopback-server.ts";
import { type ClientFailure, exits, fail, readOptions, refuse, splitCommandLine } from "./command-line.ts";
import { type Company, createCompany, type Login, PRACTICE_USER } from "./company.ts";
import { serviceCommands } from "./service-commands.ts";

/** Every failure of the client prints it, as a careless client would. */
export const ACCESS_TOKEN = "u-practice-access-token";

/**
 * The domains that "auth login" can ask for, with the permissions each brings. The scope of a new
 * service command must be listed here, or no login can ever grant it.
 */
const scopesByDomain: Record<string, string[]> = {
  calendar: [
    "calendar:calendar:read",
    ...["read", "create", "update", "delete"].map((act) => `calendar:calendar.event:${act}`),
  ],
  task: ["task:task:read", "task:task:write"],
  docs: ["search:docs:read", "docx:document:readonly", "docx:document:create"],
};

const text = z.string().min(1);
const on = z.literal(true);
/** The commands that set the client up. None takes an option that isn't here. */
const ownCommands = {
  "config show": z.strictObject({ profile: text }),
  "config init": z.strictObject({ new: on, name: text, brand: z.literal("feishu"), lang: z.enum(["zh", "en"]) }),
  "auth status": z.strictObject({ profile: text, verify: on.optional(), json: on }),
  "auth login": z.union([
    z.strictObject({ profile: text, domain: text, "no-wait": on, json: on }),
    z.strictObject({ profile: text, "device-code": text, json: on }),
  ]),
};
/**
 * Options that any service command takes besides its own. carryOut separates them by name, so a
 * new one must also be taken out there, or the command's strict schema refuses it.
 */
const serviceOptions = {
  profile: text,
  as: z.enum(["user", "bot"]).optional(),
  format: z.literal("json").optional(),
  yes: on.optional(),
};

/**
 * One run of the client, as it sends it. The service works out the command itself from the words.
 */
export interface ClientCall {
  /** Such as "task tasks patch". */
  command: string;
  words: string[];
  /**
   * The environment decides which configuration and which secrets the run sees.
   */
  env: Record<string, string>;
  /** The working folder. */
  cwd: string;
  pid: number;
  file?: string;
}

/**
 * All but the last strike before the command does anything. "dies after sending" carries it out
 * and saves first, so the client reports a failure although the change was made.
 */
export type Fault = "hangs" | "floods" | "nonsense" | "half a link" | "is refused" | "dies" | "dies after sending";

/**
 * One JSON object on a line of its own, so that a body can hold several, as the one of setUp does.
 */
const frame = (output: { stdout?: string; stderr?: string; floods?: true; exitCode?: number }) =>
  `${JSON.stringify(output)}\n`;
/**
 * The exit code can differ from 0 even with a full answer, as after a login that lacks some
 * permissions.
 */
const printed = (answer: object, exitCode = 0): Answer => ({
  status: 200,
  // Newer clients print more than older ones.
  body: frame({
    stdout: JSON.stringify({ ...answer, _notice: { update: "a newer version is there" } }, null, 2),
    exitCode,
  }),
});

/**
 * Also the handler for whatever carryOut throws. An error without an exit code counts as refused.
 * The HTTP status stays 200, because it is the command that failed and not the request.
 */
function failed({ message, exitCode = exits.refused, code }: Partial<ClientFailure>): Answer {
  const error = { type: "practice", code, message, hint: "", token: ACCESS_TOKEN };
  return { status: 200, body: frame({ stderr: JSON.stringify({ ok: false, identity: "user", error }), exitCode }) };
}

export type StandInFeishu = Awaited<ReturnType<typeof startStandInFeishu>>;

export async function startStandInFeishu(folder: string) {
  const companyFile = join(folder, "company.json");
  const stored = existsSync(companyFile) ? JSON.parse(readFileSync(companyFile, "utf8")) : {};
  // Stored parts replace the fresh ones whole. After a restart the user finds earlier changes
  // again, and the sample events keep the dates of the first start.
  const company: Company = { ...createCompany(), ...stored };
  /** What a test may change at any time. A fault strikes the next run of its command. */
  const behaviour = {
    isOffline: false,
    signedInUser: PRACTICE_USER,
    withheldScopes: [] as string[],
    faults: new Map<string, Fault>(),
    /** The answer to the next run of a command waits for its promise. */
    holds: new Map<string, Promise<unknown>>(),
  };
  // In order of arrival, including the runs that a fault strikes.
  const calls: ClientCall[] = [];
  /** By link, and by device code. */
  const approvals = new Map<string, { domains: string[] } & PromiseWithResolvers<void>>();

  // One approval is filed under two keys: the user opens the link, the client waits with the
  // device code, and agreeing to the first releases the second.
  function newApproval(page: string, domains: string[] = []) {
    const [link, deviceCode] = [`${page}?user_code=${randomUUID()}&from=cli`, `device-${randomUUID()}`];
    const approval = { domains, ...Promise.withResolvers<void>() };
    approvals.set(link, approval).set(deviceCode, approval);
    return { link, deviceCode, approved: approval.promise };
  }

  // The order of the checks decides which failure a client sees: profile, login, options,
  // confirmation, network, identity, permission. Nothing in the company's tasks, calendars or
  // documents changes before all have passed.
  async function carryOut({ command, words, env, cwd, file }: ClientCall): Promise<Answer> {
    const { given } = splitCommandLine(words);
    const configRoot = env.LARKSUITE_CLI_CONFIG_DIR ?? refuse("no configuration folder");
    // Without a data folder of its own the client keeps secrets under the home folder, or under
    // the working folder if there is no home.
    const secrets = env.LARKSUITE_CLI_DATA_DIR ?? join(env.HOME ?? cwd, ".local/share/lark-cli");
    // Comes before the search for a profile, since this command is what creates one.
    if (command === "config init") return setUp(configRoot, secrets, readOptions(ownCommands[command], given).name);

    const profile = company.profiles[configRoot];
    // A configuration folder has one profile, and its name must be the one given.
    if (!profile || profile.name !== given.profile) fail(`profile "${given.profile}" not found`, "badArguments");
    if (command === "config show") {
      readOptions(ownCommands[command], given);
      return printed({ profile: profile.name, appId: profile.appId, appSecret: "****", brand: "feishu", lang: "zh" });
    }
    // The key joins application and secrets folder. The same profile used with another data folder
    // therefore finds no login.
    const login = company.logins[`${profile.appId} ${secrets}`];
    // Answered before the login is required, because a missing login is one of the states it
    // reports.
    if (command === "auth status") {
      readOptions(ownCommands[command], given);
      return printed(statusOf(profile.appId, login));
    }
    const run = serviceCommands[command];
    // "auth login" isn't a service command, so it has to be let through here and is handled two
    // lines below.
    if (!run && command !== "auth login") refuse(`unknown command: ${command}`);
    if (!login) fail("the application's secret is missing", "notPermitted");
    if (!run) return logIn(login, given);

    // What is left after the shared options must fit the command's own strict schema.
    const { profile: _, as, format: __, yes, ...options } = given;
    readOptions(
      z.strictObject(serviceOptions),
      Object.fromEntries(Object.entries(given).filter(([name]) => name in serviceOptions)),
    );
    const checked = readOptions(run.options, options);
    if (run.isDangerous && !yes) fail("confirmation required", "needsConfirmation");
    if (behaviour.isOffline) fail("dial tcp: network is unreachable", "offline");
    const own = company.users[login.openId ?? ""];
    // Nobody has told it for whom to work, so it goes on as the application.
    const identity = as ?? (own ? "user" : "bot");
    // An explicit "user" fails without a user's login, while leaving the option out falls back to
    // the bot.
    const user = identity === "user" ? own : company.bot;
    if (!user) fail("not logged in", "notPermitted");
    // Comes before the permission check, so even a command that is then refused renews the login.
    if (identity === "user") delete login.isStale;
    // Only the user's permissions are checked. The bot needs none.
    if (identity === "user" && !login.scopes.includes(run.scope)) fail(`missing scope: ${run.scope}`, "notPermitted");
    const data = run.run({ company, user, file }, checked as never);
    return printed({ ok: true, identity, data: { ...data, log_id: randomUUID() }, meta: {} });
  }

  // Answers with two frames: the link at once, and the result once the user has approved. Until
  // then no profile exists, so other commands for this folder still fail unless it had one before.
  function setUp(configRoot: string, secrets: string, name: string): Answer {
    const { link, approved } = newApproval("https://open.feishu.cn/page/launcher");
    const appId = `cli_${randomUUID()}`;
    // Has to save by itself: answerClient saves as soon as this answer is ready, which is before
    // the approval.
    const until = approved.then(() => {
      company.profiles[configRoot] = { name, appId };
      // The application is known from here on, but no user is, so commands that don't name an
      // identity run as the bot.
      company.logins[`${appId} ${secrets}`] = { scopes: [] };
      save();
    });
    // Surrounds the link with twenty rows of blocks and with terminal codes for underlining, so a
    // reader has to pick it out of the output.
    const code = `${"█▀▀▀▀▀█ ▄▀ █▀▀▀▀▀█\n".repeat(20)}打开链接完成配置：\u001b[4m${link}\u001b[0m\n`;
    const done = { stderr: "配置完成\n", stdout: JSON.stringify({ appId, appSecret: "****", brand: "feishu" }) };
    return { status: 200, body: [frame({ stderr: code }), frame(done)], heldMidway: { piece: 1, until } };
  }

  // Takes two runs. The first, with a domain, returns a link and a device code at once. The
  // second, with that code, waits until the link is approved and then changes the login.
  async function logIn(login: Login, given: object): Promise<Answer> {
    const { data: options, error } = ownCommands["auth login"].safeParse(given);
    if (!options) fail(z.prettifyError(error), "badArguments");
    if (behaviour.isOffline) fail("dial tcp: network is unreachable", "offline");
    if ("domain" in options) {
      const { link, deviceCode } = newApproval("https://accounts.feishu.cn/device", options.domain.split(","));
      return printed({ verification_url: link, device_code: deviceCode, expires_in: 600, hint: "" });
    }
    const approval = approvals.get(options["device-code"]) ?? refuse("invalid device code");
    // Goes on at once if the user has agreed already.
    await approval.promise;
    // Read only after the wait, so a test can change who signs in, or what is withheld, while the
    // link is open.
    const { signedInUser, withheldScopes } = behaviour;
    const requested = approval.domains.flatMap((domain) => scopesByDomain[domain] ?? refuse("unknown domain"));
    const granted = requested.filter((scope) => !withheldScopes.includes(scope));
    const missing = requested.filter((scope) => withheldScopes.includes(scope));
    // The same user keeps earlier permissions: someone who has "task" and now approves "calendar"
    // ends up with both. Another user starts with only the new ones.
    const kept = signedInUser === login.openId ? login.scopes : [];
    const scopes = [...new Set([...kept, ...granted])];
    // Changes the company's own login object, which answerClient then saves.
    Object.assign(login, { openId: signedInUser, scopes, grantedAt: new Date().toISOString() });
    const account = {
      user_open_id: signedInUser,
      user_name: company.users[signedInUser]?.name,
      scope: scopes.join(" "),
    };
    const answer = { event: "authorization_complete", ...account, requested, newly_granted: granted, missing, granted };
    // A partial grant is kept and described in full, yet the run ends with the code for missing
    // permission.
    return printed(answer, missing.length > 0 ? exits.notPermitted : 0);
  }

  /** It ends well also when nobody is logged in, and when Feishu can't be asked. */
  function statusOf(appId: string, login: Login | undefined): object {
    const base = { appId, brand: "feishu", defaultAs: "auto" };
    const without = (status: string) => ({ status, available: false, message: status });
    const { openId, scopes = [], grantedAt } = login ?? {};
    const user = company.users[openId ?? ""];
    const account = { openId, userName: user?.name, tokenStatus: "valid", scope: scopes.join(" "), grantedAt };
    // The cases go from least to most known: no login, no network, a stale user, then all well.
    // Each later one relies on the earlier ones being ruled out.
    if (!login) return { ...base, identity: "none", identities: { user: without("missing"), bot: without("missing") } };
    if (behaviour.isOffline) {
      const unreachable = without("verify_failed");
      const identities = { user: user ? { ...account, ...unreachable } : without("missing"), bot: unreachable };
      return { ...base, identity: "none", verifyError: "network is unreachable", identities };
    }
    const ready = { status: "ready", available: true, verified: true };
    // Reporting a stale login doesn't renew it. Until a command runs for the user, only the bot
    // counts as ready.
    if (user && login.isStale) {
      const refreshExpiresAt = new Date(Date.now() + 86_400_000).toISOString();
      const stale = { ...account, refreshExpiresAt, ...without("needs_refresh") };
      return { ...base, identity: "bot", verified: true, identities: { user: stale, bot: ready } };
    }
    const identities = { user: user ? { ...account, ...ready } : without("missing"), bot: ready };
    return { ...base, identity: user ? "user" : "bot", verified: true, identities };
  }

  async function answerClient(call: ClientCall): Promise<Answer> {
    // Both are read and removed before anything is awaited, so a second run of the same command
    // that arrives meanwhile isn't struck too.
    const [fault, heldUntil] = [behaviour.faults.get(call.command), behaviour.holds.get(call.command)];
    behaviour.faults.delete(call.command);
    behaviour.holds.delete(call.command);
    calls.push(call);
    // This promise never settles, so the client gets no answer at all.
    if (fault === "hangs") await new Promise(() => {});
    if (fault === "floods") return { status: 200, body: frame({ floods: true }) };
    if (fault === "nonsense") return printed({ data: ACCESS_TOKEN });
    if (fault === "half a link") return { status: 200, body: frame({ stderr: "https://open.feishu.cn/page/c" }) };
    if (fault === "is refused") return failed({ message: "unauthorized", exitCode: exits.notPermitted });
    if (fault === "dies") return failed({ message: "panic" });
    // Failures become answers here, so saving happens after them too. That keeps a login that was
    // renewed just before its command was refused.
    const answer = await carryOut(call).catch(failed);
    save();
    // The command has been carried out and saved by now. A hold delays only its answer.
    return fault === "dies after sending" ? failed({ message: "panic" }) : { ...answer, heldUntil };
  }

  // Writes the whole company each time, synchronously, so two saves can't interleave.
  const save = () => writeFileSync(companyFile, JSON.stringify(company, null, 2));
  // Returns whether the link is known. Approving twice is harmless, since a promise resolves only
  // once.
  function approve(link: string): boolean {
    approvals.get(link)?.resolve();
    return approvals.has(link);
  }

  // Commands go to one path, and every other path shows the approval page. The form has no target
  // of its own, so it posts back to the same address, with the link still in the query.
  const server = await startLoopbackServer(({ method, url, body }) => {
    if (url.pathname === "/commands") {
      const sent: Omit<ClientCall, "command"> = JSON.parse(body);
      return answerClient({ ...sent, command: splitCommandLine(sent.words).command });
    }
    if (method !== "POST") return approvalPage('<form method="post"><button>同意</button></form>');
    return approvalPage(approve(url.searchParams.get("link") ?? "") ? "已同意，请回到 Corvanta。" : "这个链接已失效。");
  });
  const client = join(folder, "practice-client");
  await writeLauncher(client, join(import.meta.dirname, "client.mjs"), join(folder, "origin"));
  // The launcher gets the path of this file, not the address itself, as the address is known only
  // once the server runs.
  writeFileSync(join(folder, "origin"), server.origin);

  return {
    company,
    behaviour,
    calls,
    /** The path of the executable. */
    client,
    /** Plays the user who agrees on the page behind a link that the client has printed. */
    approve,
    /** The user's login runs out; the application's own goes on. */
    expireLogins() {
      // Only the user is forgotten, and the permissions stay listed. Commands that name no
      // identity then run as the bot, and those that ask for the user fail.
      for (const login of Object.values(company.logins)) delete login.openId;
    },
    close: server.close,
    settings: async () => ({ ...(await packClient(client, folder)), practicePage: `${server.origin}/approve` }),
  };
}

function approvalPage(content: string): Answer {
  const body = `<!doctype html><meta name="color-scheme" content="light dark"><title>练习版飞书</title>
    <body style="font: 16px/1.7 system-ui; max-width: 28em; margin: 20vh auto">
    <h1>练习版飞书</h1><p>这是本机上的练习服务，不会连接真正的飞书。Corvanta 请求访问练习账号。</p>${content}`;
  return { status: 200, headers: { "content-type": "text/html; charset=utf-8" }, body };
}
