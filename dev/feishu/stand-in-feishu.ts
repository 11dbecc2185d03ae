// Feishu on the loopback address: the service behind the practice client, and the page on which its user approves.
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Answer } from "../gateway/answer.ts";
import { packClient, writeLauncher } from "../outside-clients/pack-client.ts";
import { startLoopbackServer } from "../practice/loopback-server.ts";
import { type Company, createCompany, PRACTICE_USER } from "./company.ts";
import { refuse, serviceCommands } from "./service-commands.ts";

/** Every failure of the client prints it, as a careless client would. */
export const ACCESS_TOKEN = "u-practice-access-token";

const scopesByDomain: Record<string, string[]> = {
  calendar: ["calendar:calendar:read", "calendar:calendar.event:read"],
  task: ["task:task:read", "task:task:write"],
  docs: ["search:docs:read", "docx:document:readonly", "docx:document:create"],
};

export interface ClientCall {
  /** Such as "task tasks patch". */
  command: string;
  words: string[];
  env: Record<string, string>;
  pid: number;
  file?: string;
}

export type Fault = "hangs" | "floods" | "nonsense" | "half a link" | "dies" | "dies after sending";

const frame = (output: { stdout?: string; stderr?: string; floods?: true; exitCode?: number }) =>
  `${JSON.stringify(output)}\n`;
const printed = (answer: object): Answer => ({ status: 200, body: frame({ stdout: JSON.stringify(answer, null, 2) }) });
const failed = (message: string): Answer => ({
  status: 200,
  body: frame({ stderr: JSON.stringify({ ok: false, error: { message, token: ACCESS_TOKEN } }), exitCode: 1 }),
});

export type StandInFeishu = Awaited<ReturnType<typeof startStandInFeishu>>;

export async function startStandInFeishu(folder: string) {
  const companyFile = join(folder, "company.json");
  const company: Company = existsSync(companyFile) ? JSON.parse(readFileSync(companyFile, "utf8")) : createCompany();
  /** What a test may change at any time. A fault strikes the next run of its command. */
  const behaviour = {
    isOffline: false,
    signedInUser: PRACTICE_USER,
    withheldScopes: [] as string[],
    faults: new Map<string, Fault>(),
    /** The answer to the next run of a command waits for its promise. */
    holds: new Map<string, Promise<unknown>>(),
  };
  const calls: ClientCall[] = [];
  /** By link, and by device code. */
  const approvals = new Map<string, { domains: string[] } & PromiseWithResolvers<void>>();

  function newApproval(page: string, domains: string[] = []) {
    const [link, deviceCode] = [`${page}?user_code=${randomUUID()}`, `device-${randomUUID()}`];
    const approval = { domains, ...Promise.withResolvers<void>() };
    approvals.set(link, approval).set(deviceCode, approval);
    return { link, deviceCode, approved: approval.promise };
  }

  async function carryOut({ command, words, env, file }: ClientCall): Promise<Answer> {
    const option = (name: string) => (words.includes(name) ? (words[words.indexOf(name) + 1] ?? "") : undefined);
    const configRoot = env.LARKSUITE_CLI_CONFIG_DIR ?? refuse("no configuration folder");
    if (command === "config init") {
      const { link, approved } = newApproval("https://open.feishu.cn/page/cli");
      const until = approved.then(() => Object.assign(company.profiles, { [configRoot]: { scopes: [] } })).then(save);
      const pieces = [`打开链接完成配置：\u001b[4m${link}\u001b[0m\n`, "配置完成\n"].map((stderr) => frame({ stderr }));
      return { status: 200, body: pieces, heldMidway: { piece: 1, until } };
    }
    const profile = company.profiles[configRoot] ?? refuse(`profile "${option("--profile")}" not found`);
    if (command === "config show") return printed({ brand: "feishu", appSecret: ACCESS_TOKEN });
    if (behaviour.isOffline) refuse("dial tcp: network is unreachable");
    const { openId, scopes, grantedAt } = profile;
    const user = company.users[openId ?? ""];
    if (command === "auth status") {
      const identity = { available: Boolean(user), openId, userName: user?.name, scope: scopes.join("  "), grantedAt };
      return printed({ identity: user ? "user" : "bot", identities: { user: identity, bot: {} }, verified: true });
    }
    if (command === "auth login" && words.includes("--no-wait")) {
      const { link, deviceCode } = newApproval("https://accounts.feishu.cn/device", option("--domain")?.split(","));
      return printed({ verification_url: link, device_code: deviceCode, expires_in: 600 });
    }
    if (command === "auth login") {
      const { promise, domains } = approvals.get(option("--device-code") ?? "") ?? refuse("invalid device code");
      await promise;
      const { signedInUser, withheldScopes } = behaviour;
      const asked = domains.flatMap((domain) => scopesByDomain[domain] ?? refuse("unknown domain"));
      const granted = asked.filter((scope) => !withheldScopes.includes(scope));
      const kept = signedInUser === openId ? scopes : [];
      Object.assign(profile, {
        openId: signedInUser,
        scopes: [...kept, ...granted],
        grantedAt: new Date().toISOString(),
      });
      return printed({ event: "authorization_complete", user_open_id: signedInUser, granted });
    }
    const run = serviceCommands[command] ?? refuse("unknown command");
    if (!user || !scopesByDomain[words[0] ?? ""]?.some((scope) => scopes.includes(scope)))
      refuse("99991679 missing scope");
    return printed({ ok: true, identity: "user", data: run({ company, user, option, file }) });
  }

  async function answerClient(call: ClientCall): Promise<Answer> {
    const [fault, heldUntil] = [behaviour.faults.get(call.command), behaviour.holds.get(call.command)];
    behaviour.faults.delete(call.command);
    behaviour.holds.delete(call.command);
    calls.push(call);
    if (fault === "hangs") await new Promise(() => {});
    if (fault === "floods") return { status: 200, body: frame({ floods: true }) };
    if (fault === "nonsense") return printed({ data: ACCESS_TOKEN });
    if (fault === "half a link") return { status: 200, body: frame({ stderr: "https://open.feishu.cn/page/c" }) };
    if (fault === "dies") return failed("panic");
    const answer = await carryOut(call).catch(({ message }) => failed(message));
    save();
    return fault === "dies after sending" ? failed("panic") : { ...answer, heldUntil };
  }

  const save = () => writeFileSync(companyFile, JSON.stringify(company, null, 2));
  function approve(link: string): boolean {
    approvals.get(link)?.resolve();
    return approvals.has(link);
  }

  const server = await startLoopbackServer(({ method, url, body }) => {
    if (url.pathname === "/commands") {
      const sent: Omit<ClientCall, "command"> = JSON.parse(body);
      return answerClient({ ...sent, command: sent.words.join(" ").split(" --")[0] ?? "" });
    }
    if (method !== "POST") return approvalPage('<form method="post"><button>同意</button></form>');
    return approvalPage(approve(url.searchParams.get("link") ?? "") ? "已同意，请回到 Corvanta。" : "这个链接已失效。");
  });
  const client = join(folder, "practice-client");
  await writeLauncher(client, join(import.meta.dirname, "client.mjs"), join(folder, "origin"));
  writeFileSync(join(folder, "origin"), server.origin);

  return {
    company,
    behaviour,
    calls,
    /** The path of the executable. */
    client,
    /** Plays the user who agrees on the page behind a link that the client has printed. */
    approve,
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
