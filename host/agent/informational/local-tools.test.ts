/*
 * Runs informational tool calls through a whole turn, from the gate to the result the model gets,
 * against real folders, a real ripgrep and a local web server. `openTurn` gives each test its own
 * workspace and a `run` function, and results, timeline steps and host state are then compared.
 * The groups cover files and documents, the rules that can withdraw a read, and web fetches. Tests
 * that need something to change during a call wrap a host method or hold a response back, so that
 * the change falls at a known moment.
 */
import { rmSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import sharp from "sharp";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { pdfOf } from "../../actions/commands.fixture.ts";
import { retainCommandOutput } from "../../actions/executor/retained-output.ts";
import { getCorvantaToolDefinitions } from "../../context/tools/tool-catalogue.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { sessionEventRoot } from "../../sessions/state/session-events.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { toolCallCacheKey } from "../tools/cache-keys.ts";
import { cachedToolCallResultFor, fileStamp } from "../tools/cached-results.ts";
import { isInformationalToolCall, isSideEffectToolCall } from "../tools/classification.ts";
import { openTurn } from "./tools.fixture.ts";

/**
 * The tests lean on this layout: "needle" stands on the second line of one file only, and `b.ts`
 * lies in `src`, so a bare "b.ts" is a wrong path.
 */
const project = { "src/报告.md": "第一行\nneedle 你好\n", "src/b.ts": "other", "readme.md": "top" };
/**
 * For `toMatchObject`: the result must be an error, and its text must contain the given words
 * somewhere.
 */
const failure = (text: string) => ({ is_error: true, content: expect.stringContaining(text) });

describe("files", () => {
  test("a search yields a reference, and reading it yields evidence that a write can cite", async () => {
    const { run, host, ledger, steps } = openTurn(project);
    const found = await run("grep_search", { pattern: "needle", file_pattern: "*.{md,ts}" });
    expect(found.content).toContain("needle 你好");
    // The search result is the only source of the reference. Were it missing, the read below would
    // go out with no target and fail.
    const [, resource_ref] = /resource_ref=(\w+)/.exec(found.content) ?? [];

    const read = await run("read_file", { resource_ref }, "read");
    expect(read).toMatchObject({
      tool_use_id: "read",
      is_error: false,
      content: expect.stringContaining("第一行\nneedle 你好"),
    });
    // The pattern is anchored at the end, so the evidence line must be the last thing in the
    // result.
    expect(ledger.hasUsableEvidence(/evidence_ref=(\w+)$/.exec(read.content)?.[1] ?? "")).toBe(true);
    expect(steps()).toEqual(["grep_search 已完成: done", "read_file 已完成: done"]);
    // The model gave only a reference; the file name gets here because the gate writes the
    // resolved file into the step's tool reference.
    expect(host.taskTimelineStoreForSession("s").entries.at(-1)?.toolRef?.target).toContain("报告.md");
  });

  test("Chinese characters are found in UTF-8 and in GBK", async () => {
    // The four bytes of `gbk.txt` differ from the UTF-8 form of the pattern, so a plain byte
    // search would miss that file.
    const { run } = openTurn({ "utf8.txt": "名称", "gbk.txt": Buffer.from("c3fbb3c6", "hex"), "other.txt": "name" });
    const { content } = await run("grep_search", { pattern: "名称" });
    expect(content.match(/\w+\.txt","line":1,"text":"名称"/g)).toHaveLength(2);
  });

  test("a search for words looks into documents, and names those that it can't read", async () => {
    // One document of each kind: a PDF with text, a PDF without any, and a format that is set
    // aside by its suffix without being opened.
    const { run } = openTurn({
      "letter.pdf": pdfOf("Dear all", "Muller GmbH moves"),
      "scan.pdf": pdfOf(),
      "old.xls": "\0",
    });
    const { content } = await run("grep_search", { pattern: "Muller|Meier" });
    // The line number counts lines of the extracted text, so it can be used as an offset for
    // `read_file`.
    expect(content).toMatch(/letter\.pdf","line":4,"text":"Muller GmbH moves"/);
    // The order is fixed: files set aside by suffix are listed first, and documents that turn out
    // to have no text are added after them.
    expect(content).toMatch(/"notSearched":\[[^\]]*old\.xls","[^"]*scan\.pdf"\]/);
    expect(content).toContain("Completeness: truncated");
    // The file pattern also narrows the listing of documents. With "*.txt" none is left to open or
    // to report, so the search counts as complete.
    expect((await run("grep_search", { pattern: "Muller", file_pattern: "*.txt" })).content).toContain(
      "Completeness: complete",
    );
  });

  test("for a wrong path the model learns of the file of that name that a search has shown", async () => {
    const { run } = openTurn(project);
    // Nothing has shown `src/b.ts` to the model yet, so this first attempt gets no help beyond the
    // error.
    expect(await run("read_file", { path: "b.ts" })).toMatchObject(failure("file_not_found"));
    expect((await run("glob_search", { pattern: "src/*.ts" })).content).not.toContain("readme.md");
    // The same wrong path, now under the argument name `file_path`. The refusal is JSON, and its
    // candidates carry references that can be read.
    const { content } = await run("read_file", { file_path: "b.ts" });
    const [{ resource_ref }] = JSON.parse(content).candidates;
    expect((await run("read_file", { resource_ref })).content).toContain("other");
  });

  // The calls fail at different stages: a reference that no search gave, a path outside the
  // workspace, an unclosed group in a pattern, a folder that doesn't exist, text opened as a
  // picture, a command that writes, and a name that is no tool. Each must come back as a result,
  // not as an exception.
  test.each([
    ["read_file", { resource_ref: "file_99" }, "unknown_resource_ref"],
    ["read_file", { path: "/etc/hostname" }, "Use workspace paths"],
    ["grep_search", { pattern: "(" }, "grep_search failed: "],
    ["glob_search", { pattern: "*", path: "gone" }, "glob_search failed: "],
    ["glob_search", {}, "Provide a non-empty pattern"],
    ["view_image", { path: "readme.md" }, "view_image failed: "],
    ["run_command", { command: "touch made" }, "Unsupported informational tool call: run_command"],
    ["search_web", { query: " " }, "Search query is missing."],
    ["launch", {}, "Unsupported informational tool call: launch"],
  ])("%s with %o goes back as an error", async (name, input, text) => {
    expect(await openTurn(project).run(name, input)).toMatchObject(failure(text));
  });

  test("a picture goes back with its result", async () => {
    // A width of 3 and a height of 2 differ, so swapped dimensions would show in the "(3x2)"
    // expected below.
    const png = await sharp({ create: { width: 3, height: 2, channels: 3, background: "red" } })
      .png()
      .toBuffer();
    const result = await openTurn({ "a.png": png }).run("view_image", { path: "a.png" });
    expect(result).toMatchObject({
      image: { width: 3, label: "a.png" },
      content: expect.stringMatching(/\(3x2\)\n\nEvidence/),
    });
  });

  test("a read is reused while its file is unchanged, a search never", async () => {
    const { host, run, workspace } = openTurn(project);
    // Builds by hand the cache entry that a turn would keep, with the file stamp taken after the
    // run. The returned function looks the entry up anew at each call, so the same entry can be
    // tried before and after a change.
    const cached = async (name: string, input: Record<string, unknown>) => {
      const call = { id: "again", name, input };
      const result = await run(name, input);
      // The targets are stored under the result object itself, so a tool must return the very
      // object that its guard approved.
      const { targets } = host.informationalFileResultTargets.get(result)!;
      const key = toolCallCacheKey(call);
      const cache = {
        results: new Map([[key, result]]),
        files: new Map([[key, { targets, stamp: fileStamp(targets) }]]),
      };
      return () => cachedToolCallResultFor(call, cache) !== null;
    };
    const hits = [await cached("read_file", { path: "src/b.ts" }), await cached("grep_search", { pattern: "other" })];
    expect(hits.map((isHit) => isHit())).toEqual([true, false]);
    // The new text differs in length from the old one, and only the read's entry had been valid
    // until now.
    writeFileSync(join(workspace, "src/b.ts"), "changed");
    expect(hits.map((isHit) => isHit())).toEqual([false, false]);
  });
});

describe("authority", () => {
  test("a guarded file is kept from the reader and from commands alike", async () => {
    const { run, workspace, setFileRules } = openTurn(project);
    // Shows that commands can read `src` before the rule exists, so the refusal below comes from
    // the rule.
    expect((await run("run_command", { command: "ls src" })).content).toContain("b.ts");
    setFileRules({ ask: [join(workspace, "src/b.ts")] });
    expect(await run("read_file", { path: "src/b.ts" })).toMatchObject(failure("Error: File access requires approval"));
    // With `--no-index` git prints the contents of any two files, which makes it a way to read the
    // guarded one without `read_file`.
    expect(await run("run_command", { command: "git diff --no-index readme.md src/b.ts" })).toMatchObject(
      failure("was not run"),
    );
  });

  test("the whole of a long output can be read where the model is told that it lies, by its own thread", async () => {
    const { run, host } = openTurn();
    // The output is long enough to be stored in a file, with only a part and the file's path left
    // in `stdout`.
    const retained = (sessionId: string) =>
      retainCommandOutput(sessionEventRoot(host), sessionId, "line\n".repeat(9_000), "");
    const pathIn = ({ stdout }: { stdout: string }) => /: (\/.+)$/.exec(stdout)?.[1];
    const path = pathIn(await retained("s"));
    expect(await run("read_file", { path, offset: 8_999 })).toMatchObject({ is_error: false });
    // The path is a real one but belongs to another session, so this turn may not open it.
    expect(await run("read_file", { path: pathIn(await retained("other")) })).toMatchObject({ is_error: true });
  });

  test("a search needs no question for a link, which it doesn't follow", { tags: "posix" }, async () => {
    const { run, workspace, setFileRules } = openTurn(project);
    // The guarded folder lies outside the workspace and is reachable only through the link made in
    // `src`.
    const guarded = folderWith({ "secret.txt": "needle" });
    symlinkSync(guarded, join(workspace, "src/out"));
    setFileRules({ deny: [guarded] });
    // This configuration would make ripgrep follow links. The search has to ignore it, or
    // "secret.txt" would turn up.
    vi.stubEnv("RIPGREP_CONFIG_PATH", join(folderWith({ ripgreprc: "--follow\n" }), "ripgreprc"));
    const { content } = await run("grep_search", { pattern: "needle" });
    expect(content).toContain("报告.md");
    expect(content).not.toContain("secret");
  });

  test.each([
    ["a rule changes", "File authority changed", (turn: Turn) => turn.setFileRules({ deny: ["/elsewhere"] })],
    [
      "the operation changes",
      "File authority changed",
      (turn: Turn) => turn.host.operationIdBySession.set("s", "next"),
    ],
    ["the folder becomes a link", "File canonical target changed", replaceByLink],
  ])("what was read is discarded when %s meanwhile", { tags: "posix" }, async (_case, text, change) => {
    const turn = openTurn(project);
    // The command runs to its end and the change comes right after it, before the tool looks at
    // the output. Only the guard's second check can notice that.
    const execute = turn.host.executeProviderInfoToolCommand;
    turn.host.executeProviderInfoToolCommand = (...request) => execute(...request).finally(() => change(turn));
    const result = await turn.run("grep_search", { pattern: "needle", path: "src" });
    // Compared as a whole, so that nothing of what was found can slip through beside the error.
    expect(result).toEqual({ tool_use_id: "call", is_error: true, content: `${text} before execution.` });
    expect(turn.steps()).toEqual(["grep_search 失败: failed"]);
  });

  test("nothing runs for an unknown prompt or a deleted thread", async () => {
    const { host, run, context } = openTurn(project);
    const call = { id: "call", name: "read_file", input: { path: "readme.md" } };
    // The copied context has the same fields but is another object, and the policy is found by the
    // object.
    expect(await host.executeProviderInfoToolCall(call, { ...context })).toMatchObject(
      failure("no associated policy context"),
    );
    host.sessions.delete("s");
    expect(await run(call.name, call.input)).toMatchObject(failure("owner is no longer available"));
  });
});

type Turn = ReturnType<typeof openTurn>;

/**
 * The path `src` stays valid but now leads to another folder, so its canonical path no longer
 * equals the one noted at the start.
 */
function replaceByLink({ workspace }: Turn): void {
  rmSync(join(workspace, "src"), { recursive: true });
  symlinkSync(createTestFolder(), join(workspace, "src"));
}

describe("the web", () => {
  // `requests` notes each URL that reaches the server, which tells a real refusal from a
  // remembered one. "/slow" is never answered.
  async function openSite() {
    const requests: string[] = [];
    const server = createServer(({ url = "" }, response) => {
      requests.push(url);
      if (url === "/slow") return;
      response.writeHead(url === "/private" ? 403 : 200, { "content-type": "text/html" }).end("<p>A public page</p>");
    });
    await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
    // The connection of "/slow" may still be open, and closing the server alone would wait for it.
    onTestFinished(() => void server.close().closeAllConnections());
    const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const turn = openTurn({}, `Read ${origin}`);
    return { ...turn, requests, fetch: (path: string) => turn.run("fetch_url", { url: origin + path }) };
  }

  test("a domain that has refused a fetch is not asked again in the turn", async () => {
    const { fetch, requests, steps } = await openSite();
    expect((await fetch("/open")).content).toContain("A public page");
    expect(await fetch("/private")).toMatchObject(failure("HTTP 403"));
    // The server would answer "/other" with 200, so a 403 here can only be the remembered refusal,
    // as the list of requests confirms.
    expect(await fetch("/other")).toMatchObject(failure("HTTP 403"));
    expect([requests, steps().at(-1)]).toEqual([["/open", "/private"], "fetch_url skipped: failed"]);
  });

  test("a stop doesn't wait for a slow page", async () => {
    const { fetch, requests } = await openSite();
    const stop = new AbortController();
    // The signal travels in the asynchronous context, where the tools look for it, and not as an
    // argument.
    const result = executionAbortContext.run(stop.signal, fetch, "/slow");
    // Stopping before the request has arrived would test a fetch that never began.
    await eventually(() => expect(requests).toEqual(["/slow"]));
    stop.abort();
    expect((await result).is_error).toBe(true);
  });
});

// One test for each tool in the catalogue, so a tool that is offered but handled nowhere fails
// under its own name.
test.each(getCorvantaToolDefinitions().map(({ name }) => name))(
  "the offered tool %s is run or planned",
  async (name) => {
    const call = { id: "call", name, input: {} };
    if (!isInformationalToolCall(call)) return expect(isSideEffectToolCall(call) || name === "edit_file").toBe(true);
    // An empty input may well be refused, or even throw; both end as text here, and only the
    // answer for an unknown tool counts as a failure.
    const answer = await openTurn()
      .run(name, {})
      .then(({ content }) => content, String);
    expect(answer).not.toContain("Unsupported informational");
  },
);
