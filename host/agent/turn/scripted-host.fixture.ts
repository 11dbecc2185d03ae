import { randomUUID } from "node:crypto";
import { cpSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished } from "vitest";
import type { ModelReply, ModelRequest } from "../../../dev/gateway/model-call.ts";
import {
  practiceKey,
  type StandInGateway,
  type StandInGatewayOptions,
  startStandInGateway,
} from "../../../dev/gateway/stand-in-gateway.ts";
import { useGatewayOrigin } from "../../../shared/account/sites.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { createSecretBox } from "../../core/storage/secret-box.ts";
import { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { changeSession } from "../../sessions/state/live-session.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createVelmoraCredentialStore } from "../../velmora/stores/credential-store.ts";
import { createTestStorage } from "../../velmora/test-storage.fixture.ts";

/** A model of the stand-in gateway for each protocol, and a chat model that signs its calls. */
export const modelOnWire = {
  chat: "corvanta-practice",
  signedChat: "gemini-3.7-flash",
  responses: "gpt-6.1-sol",
  messages: "claude-sonnet-4-5",
};

export interface ScriptedHostOptions {
  wire?: keyof typeof modelOnWire;
  /** A fresh folder when absent. */
  workspace?: string;
  /** Of the workspace, by relative path. */
  files?: Record<string, string | Uint8Array>;
  hostOptions?: CorvantaBackendHost["options"];
  /** Gives the replies that the test doesn't script. */
  partner?: StandInGatewayOptions["partner"];
}

/** A PNG file. */
export const onePixel = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==",
  "base64",
);

/** A reply that consists of one tool call. */
export const calling = (name: string, input: Record<string, unknown>): ModelReply => ({ toolCalls: [{ name, input }] });

/** The same, for a model that makes the call although the request doesn't offer the tool. */
export const callingUnoffered = (name: string, input: Record<string, unknown>): ModelReply => ({
  toolCalls: [{ name, input, unoffered: true }],
});

/** A real host, signed in to a stand-in gateway whose replies the test scripts, with one thread in a fresh workspace. */
export async function startScriptedHost({
  wire = "chat",
  workspace = createTestFolder(),
  files = {},
  hostOptions = {},
  partner,
}: ScriptedHostOptions = {}) {
  const gateway = await startStandInGateway({ partner });
  onTestFinished(() => gateway.close());
  useGatewayOrigin(gateway.origin);

  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(workspace, path)), { recursive: true });
    writeFileSync(join(workspace, path), content);
  }

  const events: RuntimeEvent[] = [];
  const skillLibraryRoot = createTestFolder();
  let host = openHost(createTestFolder(), workspace, events, { skillLibraryRoot, ...hostOptions });
  await host.connectAccount({ apiKey: practiceKey, siteId: "production" });
  const sessionId = host.createSessionDraft(workspace).id;
  changeSession(host, sessionId, () => ({ modelPreference: { modelId: modelOnWire[wire], reasoningEffort: null } }));

  const items = () => host.getSessionInbox(sessionId).snapshot().items;
  const send = async (prompt: string) =>
    (await host.enqueuePrompt({ sessionId, mutationId: randomUUID(), prompt, attachments: [] })).submission!;
  const requests = (): ModelRequest[] => gateway.modelRequests;

  /** Returns when the thread has ended its work, or waits for the user. */
  const rested = () =>
    eventually(() => {
      const isBusy = host.operationIdBySession.has(sessionId) || host.interruptibleSessionTasks.has(sessionId);
      expect(isBusy || items().some(({ status }) => status === "claimed" || status === "running")).toBe(false);
      expect(host.registeredSubmissionJobs.size).toBe(0);
    });

  return {
    get host() {
      return host;
    },
    gateway,
    workspace,
    sessionId,
    events,
    send,
    rested,
    requests,
    session: () => host.attachRuntime(host.sessions.get(sessionId)!),
    statuses: () => items().map(({ status }) => status),
    approval: () => pendingApprovalOf(host, sessionId),
    /** The text of the last message of the assistant. */
    answer: () => host.sessions.get(sessionId)!.messages.findLast(({ role }) => role === "assistant")?.content,
    /** The results of tool calls that the model was told in its last request. */
    toolResults: () => (requests().at(-1)?.turns ?? []).flatMap((turn) => (turn.kind === "result" ? turn.text : [])),

    /** Sends the prompt, to which the model gives these replies in turn, and waits until the thread rests. */
    async ask(prompt: string, ...replies: Parameters<StandInGateway["scriptReplies"]>) {
      gateway.scriptReplies(...replies);
      await send(prompt);
      await rested();
    },

    async decide(decision: "approve" | "reject") {
      await host.resolveApproval({ sessionId, approvalId: pendingApprovalOf(host, sessionId)!.id, decision });
      await rested();
    },

    async resume() {
      await host.resumeSession(sessionId);
      await rested();
    },

    /** Starts another host on what is on disk at this moment, as after a crash. */
    async restart({ atSamePath = false } = {}) {
      const copy = createTestFolder();
      // A file that is still being written may be gone when its turn comes.
      cpSync(host.storageRoot, copy, { recursive: true, filter: (path) => !path.endsWith(".tmp") });
      await host.dispose();
      const folder = atSamePath ? host.storageRoot : copy;
      if (atSamePath) {
        rmSync(folder, { recursive: true });
        cpSync(copy, folder, { recursive: true });
      }
      host = openHost(folder, workspace, events, { skillLibraryRoot, ...hostOptions });
      await host.getAccountBootstrap();
    },
  };
}

function openHost(
  folder: string,
  workspace: string,
  events: RuntimeEvent[],
  options: CorvantaBackendHost["options"],
): CorvantaBackendHost {
  const secureStorage = createTestStorage();
  const host = new CorvantaBackendHost(folder, (event) => events.push(event), {
    secretBox: createSecretBox(secureStorage),
    velmoraCredentials: createVelmoraCredentialStore(join(folder, "velmora-credential.json"), { secureStorage }),
    defaultAccountWorkspace: async () => workspace,
    backgroundAutomationEnabled: false,
    ...options,
  });
  onTestFinished(() => host.dispose());
  return host;
}
