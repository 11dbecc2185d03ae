/*
 * Builds the setting that tool tests run in: files on disk, a host with one session, and a turn
 * already under way. The session's runtime, the host's maps and the ledger must all agree on the
 * same ids, so they are filled here together. The returned functions then run a tool call in that
 * turn, read its steps, or change the file rules.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { TurnEvidenceLedger } from "../../context/evidence/ledger.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";

/** A host whose thread "s" is in the middle of a turn, in a workspace with the given files. */
export function openTurn(files: Record<string, string | Buffer> = {}, prompt = "Look around.") {
  const workspace = createTestFolder();
  for (const [name, content] of Object.entries(files)) {
    // Names may hold folders, as in "a/b.txt", so the parents are made first.
    mkdirSync(dirname(join(workspace, name)), { recursive: true });
    writeFileSync(join(workspace, name), content);
  }
  const host = createTestHost();
  // The message's id is the turn's id, and it must match the turn context and the ledger below.
  const messages = [{ ...createMessage("user", "You", prompt), id: "turn" }];
  host.sessions.set("s", { ...addTestSession(host, "s", workspace), messages });
  const runtime = host.sessionRuntimeRegistry.require("s");
  runtime.claimOperation("operation");
  runtime.setTurnContext({ ...runtime.getTurnContext(), turnMessageId: "turn" });
  host.operationIdBySession.set("s", "operation");

  const context = { sessionId: "s", workspacePath: workspace };
  const policy = { currentPrompt: prompt, workspacePath: workspace, attachmentPaths: [], suppressNetworkSearch: false };
  // The map is keyed by the object itself, so `run` has to pass this very context; an equal copy
  // would find no policy.
  host.providerToolPolicyContextByPromptContext.set(context, policy);
  host.contentReviewByPromptContext.set(context, null);
  const ledger = new TurnEvidenceLedger("s", "turn", workspace);

  return {
    host,
    workspace,
    context,
    ledger,
    run: (name: string, input: ToolCallUse["input"], id = "call") =>
      host.executeProviderInfoToolCall({ id, name, input }, context, ledger, 1),
    /** Oldest first. */
    steps: () =>
      runtime
        .getRuntimeSteps()
        .map(({ title, status }) => `${title}: ${status}`)
        .reverse(),
    // A list that isn't given is reset to empty, so each call replaces the rules of the one
    // before. The revision is read at the time of the call, which lets a test change the rules
    // repeatedly.
    setFileRules: (rules: { ask?: string[]; deny?: string[] }) =>
      host.updateSecurityCenterSettings({
        expectedRevision: host.securityCenterSettings.revision,
        files: { allow: [], ask: [], deny: [], ...rules },
      }),
  };
}
