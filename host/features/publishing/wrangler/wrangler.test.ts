/*
 * Tests the path from wrangler's own login to the stored status, and the pieces beneath it: the
 * runtime check, the environment, the command runner and the reading of output. The login and
 * runtime tests take a host from withoutConnector and then change files of its runtime to bring
 * about success or a certain failure. The runner is tried with real shell scripts, and the readers
 * are given fixed text.
 */
import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { practiceAccount, practiceApiToken } from "../../../../dev/cloudflare/stand-in-cloudflare.ts";
import { startPublishingHost } from "../publishing.fixture.ts";
import { runWranglerLogin } from "./login.ts";
import { extractCloudflareAccount, extractCloudflareAuthUrl, showsAuthorizationFailure } from "./read-output.ts";
import { appendCapturedOutput, MAX_CAPTURED_OUTPUT_LENGTH, runCommand } from "./run-command.ts";
import { buildWranglerSpawn } from "./run-wrangler.ts";
import { assertWranglerRuntimeCompatible } from "./runtime.ts";

// The login's address limit of 15 s fits into this, its whole limit of 180 s doesn't. A login that
// hangs after its address therefore fails by the test's limit.
vi.setConfig({ testTimeout: 60_000 });

async function withoutConnector() {
  const started = await startPublishingHost();
  started.cloudflare.settings.clientId = "";
  const wrangler = (await started.host.resolveWranglerRuntimeForUse())!;
  // Goes up the same three levels as the compatibility check, so names are relative to the package
  // folder.
  return { ...started, wrangler, inRuntime: (name: string) => join(wrangler.cliPath, "../../..", name) };
}

test("wrangler's own login opens one page for two requests, can be cancelled, and ends authorized", async () => {
  const { host, inRuntime } = await withoutConnector();
  expect((await host.checkCloudflareStatus()).authStatus).toBe("unauthorized");
  // The login is stopped from within the callback, when the address is known but the program
  // hasn't ended. The signal then resolves the login to null, although an address was found.
  expect((await host.authorizeCloudflare(async () => host.stopPublishing("login"))).authUrl).toBeNull();
  const approve = vi.fn(async () => writeFileSync(inRuntime("login"), practiceApiToken));
  // Both calls start before either is awaited, so the second finds the first still in flight.
  // Equal results with a single call of approve show that they shared one run.
  const [first, second] = await Promise.all([host.authorizeCloudflare(approve), host.authorizeCloudflare(approve)]);
  expect(first.config).toMatchObject({
    authStatus: "authorized",
    accountId: practiceAccount.id,
    accountLabel: "practice@example.com",
  });
  expect([second, approve.mock.calls.length]).toEqual([first, 1]);
});

test("a login says why it failed", async () => {
  const { wrangler } = await withoutConnector();
  const opens = async () => {};
  await expect(runWranglerLogin(wrangler, () => Promise.reject(new Error("no")))).rejects.toThrow(
    "could not be opened",
  );
  // No program can print its address within 1 ms, so the address timer fires first; the other
  // limit is far enough away not to interfere.
  await expect(runWranglerLogin(wrangler, opens, { addressMs: 1, wholeMs: 60_000 })).rejects.toThrow(
    "not received in time",
  );
  // The emptied script still exists, so the runtime check passes. It then runs to code 0 without a
  // word, which shows that the exit code alone isn't enough.
  writeFileSync(wrangler.cliPath, "");
  await expect(runWranglerLogin(wrangler, opens)).rejects.toThrow("Cloudflare login failed (exit 0, signal none).");
});

test("the connector's credential replaces the user's variables, and a runtime that doesn't fit never starts", async () => {
  const { wrangler, inRuntime } = await withoutConnector();
  vi.stubEnv("CF_API_KEY", "mine");
  // Without credentials the process's own environment is passed on, the user's key included.
  expect(buildWranglerSpawn(wrangler, "whoami").env.CF_API_KEY).toBe("mine");
  const { env } = buildWranglerSpawn({ ...wrangler, credentials: { accountId: "a", apiToken: "t" } }, "whoami");
  expect([env.CF_API_KEY, env.CLOUDFLARE_API_TOKEN]).toEqual([undefined, "t"]);
  // Only the expected platform is changed here. The manifest names darwin, and the comparison
  // throws before any file is looked for.
  expect(() => assertWranglerRuntimeCompatible(wrangler, "win32")).toThrow("expected win32, received darwin");
  rmSync(inRuntime("@cloudflare"), { recursive: true });
  expect(() => buildWranglerSpawn(wrangler, "whoami")).toThrow("native binary is missing");
  // The binary is still gone, but the manifest is read first, so its error hides the other one.
  writeFileSync(inRuntime("wrangler-runtime.json"), '{"schemaVersion":2}');
  expect(() => buildWranglerSpawn(wrangler, "whoami")).toThrow("manifest is invalid");
});

test("a token is blacked out across chunks, in lines, and where the output is cut", { tags: "posix" }, async () => {
  const lines: string[] = [];
  // The token comes in two pieces, "a sec" and "ret". The unfinished line is kept and joined with
  // the next chunk before the replacement, which gives "a [redacted]". "\r\n\n" yields two empty
  // lines that are dropped, and "last" has no line end, so it is handed over after the program has
  // ended, without its escape code.
  const script = "printf 'a sec'; sleep 0.1; printf 'ret\\r\\n\\n\\033[1mlast'; echo secret >&2";
  const result = await runCommand("sh", ["-c", script], { secret: "secret", onStdoutLine: (line) => lines.push(line) });
  expect([lines, result.stderr]).toEqual([["a [redacted]", "last"], "[redacted]\n"]);
  // With the token replaced, the text is 10 + 200,000 - 3 = 200,007 characters long. The cut takes
  // the first 7, "[redact", and leaves "ed]". Cutting first would have left "ret", half of the
  // token.
  expect(appendCapturedOutput("sec", `ret${"x".repeat(MAX_CAPTURED_OUTPUT_LENGTH - 3)}`, "secret")).toMatch(/^ed]x/);
});

test("the time limit ends a shell together with its child, and is no success even if the shell says so", {
  tags: "posix",
}, async () => {
  // The shell answers the terminate signal with code 0. The runner remembers that its time limit
  // fired and reports null instead.
  const result = await runCommand("sh", ["-c", "trap 'exit 0' TERM; sleep 600 & wait"], { timeoutMs: 300 });
  expect(result).toMatchObject({ code: null, stderr: expect.stringContaining("limit") });
  // The start error arrives as an event and is thrown once the run has closed.
  await expect(runCommand("no-such-program", [], {})).rejects.toThrow("ENOENT");
});

// As the pinned wrangler printed them.
test("what whoami prints is read", () => {
  const loggedIn = `Getting User settings...
👋 You are logged in with an User API Token, associated with the email practice@example.com.
ℹ️  The API Token is read from the CLOUDFLARE_API_TOKEN environment variable.
┌──────────────┬──────────────────────────────────┐
│ Account Name │ Account ID                       │
├──────────────┼──────────────────────────────────┤
│ Practice     │ 0123456789abcdef0123456789abcdef │
└──────────────┴──────────────────────────────────┘`;
  // The table is drawn with "│", which the labelled patterns don't take for "|". The label
  // therefore comes from the sentence with the email, without its final point, and the id from the
  // bare pattern of 32 digits.
  expect(extractCloudflareAccount(loggedIn)).toEqual({
    accountLabel: "practice@example.com",
    accountId: practiceAccount.id,
  });
  const others = ["You are not authenticated. Please run `wrangler login`.", "  Invalid access token [code: 9109]"];
  expect([loggedIn, ...others].map(showsAuthorizationFailure)).toEqual([false, true, true]);
});

/**
 * Written just as URL prints it, since the result is compared with the parsed address's href. The
 * encoded redirect_uri is decoded before it is compared with the callback.
 */
const login =
  "https://dash.cloudflare.com/oauth2/auth?response_type=code&client_id=a&redirect_uri=http%3A%2F%2Flocalhost%3A8976%2Foauth%2Fcallback&state=b&code_challenge=c&code_challenge_method=S256";

// Each address breaks one rule: another host that merely begins alike, a user name, a wrong
// callback port, an empty state, a fragment.
test.each([
  login.replace(".com", ".com.evil.example"),
  login.replace("dash.", "user@dash."),
  login.replace("8976", "8977"),
  login.replace("state=b", "state="),
  `${login}#x`,
])("%s is not opened", (address) => {
  // The refused address stands first, so the search has to pass over it and go on. The good one
  // follows in brackets with a point, which must be cut off.
  expect(extractCloudflareAuthUrl(`${address}\n(${login}).`, ["dash.cloudflare.com"])).toBe(login);
});
