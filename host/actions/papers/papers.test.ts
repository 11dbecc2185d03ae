/*
 * Follows a paper's resources from its raw text to the message in the thread. The early tests
 * cover extraction and search, where line breaks and stray punctuation decide the result; the
 * later ones pass a request through its suggestion, run the download in fixture folders and check
 * manifest, status and wording. Clones go to a callback that creates a .git folder or doesn't, or
 * to an executable that doesn't exist, so no test needs a network.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { recordOf } from "../commands.fixture.ts";
import { normalizeToolActionCommandRecord } from "../results/paper-resource-record.ts";
import { executePaperResourceDownload } from "./download.ts";
import { executeNativePaperResourceCommand } from "./download-action.ts";
import { extractPaperResourceCandidatesFromText, paperResourcesFromSearchSources } from "./find-resources.ts";
import { buildPaperResourceCommandResultMessage } from "./messages.ts";
import {
  buildPaperResourceDownloadSuggestion,
  type PaperResourceCandidate,
  paperResourceDownloadRequestFromSuggestion,
} from "./resource-request.ts";
import { derivePaperResourceSearchQueries } from "./search-queries.ts";

const repository = (label: string, url = `https://github.com/${label}`): PaperResourceCandidate => {
  return { label, url, kind: "github", source: "paper", evidence: "paper-url", verified: true };
};

test("addresses in a paper are healed, made canonical and listed once", () => {
  // The first address is joined across its line break and loses ".git" and the closing marks; the
  // word tide_net then gives it back its underscore. The second ends up as the same repository and
  // is dropped. The features page isn't a repository but stays as a web link because of its host,
  // unlike example.org.
  const text = `We release tide_net (https://www.github.com/
    Lab / tidenet.git). See https://github.com/lab/Tide_Net/tree/main, https://github.com/features/x, https://example.org
    and https://huggingface.co/datasets/lab/
    tides.`;
  expect(extractPaperResourceCandidatesFromText(text).map(({ kind, url }) => `${kind} ${url}`)).toEqual([
    "github https://github.com/Lab/tide_net",
    "web https://github.com/features/x",
    "dataset https://huggingface.co/datasets/lab/tides",
  ]);
});

// A line end is bridged after a hyphen, underscore or slash. The last two rows have a letter or a
// full stop there, so the next line stays out.
test.each([
  ["https://github.com/deep-\n  ocean/tide-\r\nnet-\nlarge. We", "deep-ocean/tide-net-large"],
  ["https://github.com/\nlab/tide_\nnet, and", "lab/tide_net"],
  ["https://github.com/lab/\ntides).", "lab/tides"],
  ["https://github.com/lab/tides\nnet-work", "lab/tides"],
  ["https://github.com/lab/tides.\nWe", "lab/tides"],
])("an address that wraps within the paper stays whole: %j", (text, label) => {
  expect(extractPaperResourceCandidatesFromText(text)).toMatchObject([{ label, url: `https://github.com/${label}` }]);
});

// Data addresses may also break within a word: "ord/1234" is joined because of its slash, whereas
// "This" and "5" carry no such mark. The last row ends its line with a Unicode hyphen, which
// becomes a plain one.
test.each([
  [
    "https://huggingface.co/datasets/deep-\nocean/tides-\nlarge. This",
    "https://huggingface.co/datasets/deep-ocean/tides-large",
  ],
  ["https://huggingface.co/datasets/lab/tides\nThis work", "https://huggingface.co/datasets/lab/tides"],
  ["https://zenodo.org/rec\nord/1234, and", "https://zenodo.org/record/1234"],
  ["https://zenodo.org/record/1234\n5 Conclusion", "https://zenodo.org/record/1234"],
  ["https://github.com/lab/tide\u2010\nnet", "https://github.com/lab/tide-net"],
])("an address takes no word of the next line that isn't its own: %j", (text, url) => {
  expect(extractPaperResourceCandidatesFromText(text)).toMatchObject([{ url }]);
});

// With 100,000 marks, a pattern that began again at each of them would take billions of steps.
test.each(["\n", ".", "\n "])("a paper with an endless run of %j behind an address is read at once", (mark) => {
  const url = "https://zenodo.org/record/1234";
  expect(extractPaperResourceCandidatesFromText(`${url}${mark.repeat(100_000)} (`)).toMatchObject([{ url }]);
});

test("searches follow what the paper names, and a hit is strong only when the paper backs it", () => {
  expect(derivePaperResourceSearchQueries("", "dataset: ImageNet-1K")).toEqual(["ImageNet-1K github repository"]);
  // The first line is long enough for a title but starts with "Abstract", so the second one is
  // taken.
  expect(derivePaperResourceSearchQueries("", "Abstract of it\nTides at Night")).toEqual([
    "Tides at Night github dataset repository",
  ]);
  const sources = ["ocean-lab/tidenet", "someone/other"].map((label) => ({ url: `https://github.com/${label}` }));
  // The text holds ocean and tidenet, the two tokens needed for the first hit. It holds none of
  // the second, and without a title there is nothing else to match.
  const hits = paperResourcesFromSearchSources(sources, "TideNet, by the Ocean group", null);
  expect(hits.map(({ evidence }) => evidence)).toEqual(["search-strong", "search-weak"]);
});

test("one bad candidate voids the payload", () => {
  const payloadOf = (...resources: PaperResourceCandidate[]) =>
    paperResourceDownloadRequestFromSuggestion(buildPaperResourceDownloadSuggestion("/w", resources, "paper"));
  expect(payloadOf(repository("a/b"))?.destinationRoot).toBe("/w/paper-resources");
  // The cast just gets the wrong kind past the type checker. The first resource is valid, and
  // still the result is null.
  expect(payloadOf(repository("a/b"), { ...repository("a/c"), kind: "other" as "web" })).toBeNull();
});

test("every repository gets its status, and git sees nothing but canonical addresses", async () => {
  // A folder with .git counts as cloned already; one without it is occupied by something else.
  // Neither leads to a call of the callback.
  const workspace = folderWith({ "paper-resources/a-old/.git/HEAD": "", "paper-resources/a-taken/file": "" });
  const destinationRoot = join(workspace, "paper-resources");
  // The last two try to leave the folder by their label and to pass git an option as the address.
  // The first of them must land in /escape below the root, the second must not reach git.
  const resources = [
    ...["a/old", "a/taken", "a/warns", "a/fails"].map((label) => repository(label)),
    repository("../../escape", "http://www.github.com/a/good/issues"),
    repository("evil", "--upload-pack=touch x"),
  ];
  const cloned: string[] = [];
  const result = await executePaperResourceDownload(
    { sourceLabel: "paper", destinationRoot, resources },
    {
      async cloneRepository(url, folder) {
        cloned.push(`${url} ${folder.replace(destinationRoot, "")}`);
        // Whether .git exists decides the outcome next to the exit code: a/warns gets 128 with the
        // folder and counts as cloned with warnings, a/fails gets 128 without it and counts as
        // failed.
        if (!url.endsWith("fails")) mkdirSync(join(folder, ".git"), { recursive: true });
        return { exitCode: url.endsWith("good") ? 0 : 128, stdout: "", stderr: "", missingExecutable: false };
      },
    },
  );

  // The first two calls belong to a/warns and a/fails.
  expect(cloned.slice(2)).toEqual(["https://github.com/a/good /escape"]);
  expect(readFileSync(join(destinationRoot, "resources.md"), "utf8").match(/(?<=Status: ).*/g)).toEqual([
    "already cloned",
    "target exists; recorded only",
    "cloned with warnings",
    "clone failed; recorded only",
    "cloned",
    "clone failed; recorded only",
  ]);
  // The three are the repository that was there already, the one with warnings and the clean
  // clone.
  expect(result).toMatchObject({ status: "partial", successCount: 3 });
  const record = recordOf(buildPaperResourceDownloadSuggestion(workspace, [], ""), { ...result, status: "failed" });
  expect(normalizeToolActionCommandRecord(record)).toMatchObject({
    status: "completed",
    summary: expect.stringContaining("finished with warnings"),
  });
});

test("without git the addresses are only recorded; a stop writes no manifest", async () => {
  const request = { sourceLabel: "paper", destinationRoot: folderWith({}), resources: [repository("a/b")] };
  // Both runs share one folder. The later one reports its artifact as created, which fits a
  // stopped run that left no manifest behind.
  await expect(executePaperResourceDownload(request, { isCancelled: () => true })).rejects.toThrow("was cancelled");
  expect(await executePaperResourceDownload(request, { gitExecutable: "no-such-git" })).toMatchObject({
    status: "succeeded",
    stdout: expect.stringContaining("git was not found"),
    artifacts: [{ kind: "created" }],
  });
});

// The first value is the ending of the addresses that fail. No address ends in a bare slash, so
// the first case has no failure, while "/b" fails a/b alone.
test.each([
  ["/", "论文资源处理完成。", "Skip existing repository"],
  ["/b", "论文资源处理未完全成功。", "失败原因：\ngit clone failed with exit code 128: https://github.com/a/b"],
])("the thread is told whether the repositories were obtained, case %#", async (failing, opening, detail) => {
  const workspace = folderWith({ "paper-resources/a-old/.git/HEAD": "" });
  const suggestion = buildPaperResourceDownloadSuggestion(workspace, [repository("a/old"), repository("a/b")], "paper");
  const result = await executePaperResourceDownload(paperResourceDownloadRequestFromSuggestion(suggestion)!, {
    async cloneRepository(url, folder) {
      const exitCode = url.endsWith(failing) ? 128 : 0;
      if (exitCode === 0) mkdirSync(join(folder, ".git"), { recursive: true });
      return { exitCode, stdout: "", stderr: "", missingExecutable: false };
    },
  });
  // The status is set to completed in both cases, so the different openings come from the output.
  const message = buildPaperResourceCommandResultMessage(recordOf(suggestion, { ...result, status: "completed" }));
  expect(message).toMatch(new RegExp(`^${opening}`));
  expect(message).toContain(detail);
});

test("nothing is downloaded through a link that leads out of the project", { tags: "posix" }, async () => {
  const [workspace, elsewhere] = [folderWith({}), folderWith({})];
  // By its name the destination lies in the workspace; only following the link shows that it
  // doesn't. The last check makes sure that the refusal came before any write.
  symlinkSync(elsewhere, join(workspace, "paper-resources"));
  const suggestion = buildPaperResourceDownloadSuggestion(workspace, [], "paper");
  const run = executeNativePaperResourceCommand(createTestHost(), { id: "thread" }, suggestion, "exec-1", "");
  expect(await run).toMatchObject({ status: "failed", stderr: expect.stringContaining("leads out of the workspace") });
  expect(readdirSync(elsewhere)).toEqual([]);
});
