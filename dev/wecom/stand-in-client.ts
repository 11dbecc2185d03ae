// Speaks as WeCom's command-line client does. Its first argument is the folder of the company that it serves.
import { appendFileSync, existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type CommandResult, fail, refuse, runCommand, TOKEN } from "./commands.ts";
import { type Company, companyIn } from "./company.ts";

const [folder = "", ...args] = process.argv.slice(2);
const command = args.join(" ").split(" --")[0]!.replaceAll(" ", ".");
const store = companyIn(folder);
const company = store.read();
const loginPath = join(process.env.WECOM_CLI_CONFIG_DIR!, "login.json");
const login = existsSync(loginPath) ? JSON.parse(readFileSync(loginPath, "utf8")) : null;
const fault = company.faults[command];

function end({ printed, exitCode }: CommandResult): never {
  // Writes synchronously, because `process.exit` doesn't wait for output still pending on
  // `process.stdout`.
  writeFileSync(1, `${typeof printed === "string" ? printed : JSON.stringify(printed, null, 2)}\n`);
  process.exit(exitCode);
}

async function logIn(): Promise<never> {
  // The link arrives in two pieces, the first of which looks whole.
  process.stderr.write("请用企业微信扫码：https://work.weixin.qq.com/ai/qc/gen?source=cli&scode=prac");
  if (fault === "half-link") process.exit(1);
  process.stderr.write(`tice-${process.pid}\n`);
  // Reads the file anew each time, as `company` is a snapshot from the start and another process
  // may set `scanned` meanwhile.
  do await sleep(200);
  while (!store.read().scanned);
  writeFileSync(loginPath, JSON.stringify({ ...store.read().user, token: TOKEN, at: Date.now() }));
  return end({ printed: "授权成功", exitCode: 0 });
}

function checkLogin(): Company["user"] {
  if (!login) fail(893201, "not logged in");
  // `at` is the moment `logIn` wrote the file, so raising `loginsValidFrom` above it expires the
  // login.
  if (login.at < company.loginsValidFrom) refuse(853004);
  if (company.withoutRight.some((beginning) => command.startsWith(beginning))) {
    refuse(850003, "请前往[授权页面](https://work.weixin.qq.com/ai/aiHelper/authorizationList?bot=practice)开通。");
  }
  return login;
}

if (args[0] === "--version") end({ printed: "wecom-cli 1.3.0", exitCode: 0 });
// Logged before any fault sets in, so a command that hangs or dies still counts; `--version` has
// already ended and doesn't.
appendFileSync(store.callsPath, `${command} ${process.pid}\n`);
if (fault === "hang") await sleep(600_000);
if (fault === "nonsense") end({ printed: `<html>502 Bad Gateway ${TOKEN}`, exitCode: 0 });
// Awaiting each mebibyte keeps unread output from piling up in memory.
while (fault === "flood") await new Promise((written) => process.stdout.write("x".repeat(1 << 20), written));
if (command === "auth.init") await logIn();
if (command === "auth.show") end({ printed: login ? "authorized" : "unauthorized", exitCode: 0 });
const result = runCommand(store, args, process.cwd(), checkLogin);
// By now the command has run, so its changes stand although no result is printed.
if (fault === "die") process.kill(process.pid, "SIGKILL");
end(result);
