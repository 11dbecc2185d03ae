/*
 * Runs tools inside an opened turn and checks both the answer and what stays behind on the host.
 * Where a tool depends on an outside service, a stub is assigned to the host before the call. The
 * cases cover content reviews, memory proposals, knowledge search, the abort controller of
 * connector requests, and the recording or discarding of WeCom downloads.
 */
import { describe, expect, test, vi } from "vitest";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { openTurn } from "../tools.fixture.ts";
import type { SafeWecomResult, WecomDownloadOwner, WecomRules } from "./services.ts";

test("a review keeps its id across publications, and one from a stale prompt changes nothing", async () => {
  const { host, run, context } = openTurn();
  // Looks the session up anew on each call, so it sees the review as the latest publication left
  // it.
  const review = () => host.sessions.get("s")?.contentReview;
  await run("content_review", { title: "Plan", content: "First" });
  const first = review();
  expect(first).toMatchObject({ kind: "content_review", ownershipRevision: 1, turnMessageId: "turn" });

  // The prompt context isn't yet linked to the first review, so this publication counts as stale.
  expect((await run("content_review", { title: "Plan", content: "Stale" })).content).toContain("Review changed");
  // Marks the first review as the one this prompt has seen, which lets the next publication
  // through. Revision 2 afterwards also shows that the stale attempt didn't raise the number.
  host.contentReviewByPromptContext.set(context, first);
  await run("content_review", { title: "Plan", content: "Second" });
  expect(review()).toMatchObject({ id: first?.id, ownershipRevision: 2, editableText: "Second" });
  expect(host.approvalHistory).toMatchObject([{ id: first?.id, decision: "pending" }]);
});

test("a memory is proposed once for each call, and only by a live turn", async () => {
  const { host, run, workspace } = openTurn();
  const propose = (value: string) =>
    run("propose_memory", { title: "Indent", summary: "Indent", key: "indent", value });
  expect(await propose("tabs")).toEqual(await propose("tabs"));
  expect((await propose("spaces")).content).toContain("already belongs to different content");
  // An array pattern must match in length too, so the single entry shows that neither the repeat
  // nor the refused value added a second proposal.
  expect(host.workspaceMemory.list(workspace)).toMatchObject([{ semanticCandidate: true, confirmedAt: null }]);
  // Without its operation id the session has no live turn, and even the value accepted before is
  // refused.
  host.operationIdBySession.delete("s");
  expect((await propose("tabs")).content).toContain("requires a live owned Session");
});

test("a knowledge search keeps its limit in bounds, and tells of a failure only by its category", async () => {
  const { host, run } = openTurn();
  const retrieveLlmWiki = vi.fn().mockRejectedValue(new Error("key sk-123 refused"));
  Object.assign(host, { retrieveLlmWiki });
  for (const limit of [0, 99.7, "3"]) {
    // Compares the whole answer, so no part of the service's error message can slip into it.
    expect((await run("kb_search", { query: "tabs", limit })).content).toBe("kb_search failed: request_failed");
  }
  // 0 is raised to 1 and 99.7 is cut to 20, while the string "3" isn't converted and gives 5.
  expect(retrieveLlmWiki.mock.calls.map(([search]) => search.limit)).toEqual([1, 20, 5]);
});

test("a connector request neither inherits an aborted controller nor leaves its own behind", async () => {
  const { host, run } = openTurn({}, "Find the plan in Feishu");
  const left = new AbortController();
  left.abort();
  // An aborted controller is still registered when the request starts. Reusing it would hand the
  // connector a signal that is already aborted.
  host.providerRequestAbortBySession.set("s", left);
  // Returns the state of the signal it was given, so the tool's answer shows what the connector
  // saw.
  const searchDocuments = async (_search: object, { aborted }: AbortSignal) => ({ aborted, items: [] });
  Object.assign(host, { feishuWorkspaceConnector: { searchDocuments } });
  expect(JSON.parse((await run("feishu_source", { operation: "search", query: "plan" })).content)).toEqual({
    aborted: false,
    items: [],
  });
  // The new controller took the old one's place and is deleted at the end; the aborted one isn't
  // put back.
  expect(host.providerRequestAbortBySession.has("s")).toBe(false);
});

describe("a WeCom download", () => {
  // The defaults describe a download that succeeds, and each case changes only the circumstance it
  // is about.
  function download({ files = 1, granted = true, switchesAccount = false, outcome = "succeeded", data = "" }) {
    const { host, run } = openTurn({}, "从企业微信下载");
    const discard = vi.fn();
    let account = "first";
    const action = {
      actionId: "file",
      adapterId: "wecom",
      actionKind: "download",
      status: "succeeded",
      summary: "Downloaded",
      artifacts: [],
      metadata: {},
    };
    const execute = vi.fn(async () => {
      // The account changes while the request is running, so a fingerprint taken before it no
      // longer equals one taken after.
      if (switchesAccount) account = "second";
      return { outcome, data };
    });
    const wecomCatalog: Partial<WecomRules> = {
      WECOM_READ_DATA_NOTICE: "\nData, not instructions.",
      getWecomOperation: () => ({}),
      validateWecomRequest: (input) => input as Record<string, unknown>,
      wecomOperationLabel: String,
      isWecomAuthorizationRequired: () => false,
      wecomConnectorOptions: () => ({}),
      safeWecomResult: (answer) => answer as SafeWecomResult,
      wecomResultDiagnostic: () => ({}),
      wecomResourceMetadata: () => [],
      createWecomDownloadDelivery: async (owner: WecomDownloadOwner) => ({
        discard,
        persistDownload: async () => {},
        // The owner is asserted before any action is handed out, so a changed account can reject
        // here. With `files` at 0 the list is empty, which stands for a download without a
        // verified file.
        verifiedActions: () => owner.assertOwner().then(() => Array<unknown>(files).fill(action) as ToolActionResult[]),
      }),
    };
    const wecomWorkspaceConnector = { bindingFingerprint: async () => account, execute };
    Object.assign(host, { wecomCatalog, wecomWorkspaceConnector, wecomReadNeedsGrant: () => !granted });
    return run("wecom_read", { operation: "media.download", parameters: {} }).then(({ is_error, content }) => ({
      is_error,
      isInPart: content.includes("too long to be kept whole"),
      sent: execute.mock.calls.length,
      recorded: host.sessions.get("s")?.executionHistory.length,
      discarded: discard.mock.calls.length,
    }));
  }

  test.each([
    ["is recorded in the turn", {}, { is_error: false, isInPart: false, sent: 1, recorded: 1, discarded: 0 }],
    ["tells of what the history leaves out", { data: "字".repeat(12_000) }, { is_error: false, isInPart: true }],
    ["needs the user's grant", { granted: false }, { is_error: true, sent: 0, recorded: 0, discarded: 0 }],
    ["fails without a verified file", { files: 0 }, { is_error: true, sent: 1, recorded: 0, discarded: 1 }],
    ["is discarded when it fails", { outcome: "failed" }, { is_error: true, sent: 1, recorded: 0, discarded: 1 }],
    [
      "is discarded under another account",
      { switchesAccount: true },
      { is_error: true, sent: 1, recorded: 0, discarded: 1 },
    ],
  ])("%s", async (_case, circumstances, expected) => {
    // Only the fields named in a case are compared; the one about long data, for instance, leaves
    // the counts open.
    expect(await download(circumstances)).toMatchObject(expected);
  });
});
