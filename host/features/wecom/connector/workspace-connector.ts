// The one service through which catalogued operations run on the connected account.
import { randomUUID } from "node:crypto";
import { mkdir, mkdtemp, readdir, realpath, rm, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { isSafeInteger } from "../../../../shared/rules.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { isWecomDownload } from "../../../agent/informational/connected/wecom-download.ts";
import { getWecomOperation, validateWecomRequest } from "../catalog/catalog.ts";
import type { WecomEffect, WecomRequest } from "../catalog/operation-spec.ts";
import type { WecomConnectionService } from "../connection/connection-service.ts";
import { codeOf, ensure } from "../errors.ts";
import { copyToPrivateCache, materializeDownload } from "../files/read-download.ts";
import { digestOf, type Json, membersOf, recordsOf, textsUnder } from "../json.ts";
import { WecomCommandFailure } from "../runtime/decode-failure.ts";
import { prepareApproval } from "../targets/prepare-approval.ts";
import { resourceReferences } from "../targets/references.ts";
import { createReferenceStore, WECOM_REFERENCE_TTL_MS } from "../targets/remembered-references.ts";
import { canonicalWecomRequestHash } from "../tools/request-hash.ts";
import { createDiagnosticLog, observeRunner, type RunDiagnostic } from "./diagnostics.ts";
import { invoke, type WecomCall } from "./invoke.ts";
import { decodeSmartsheetRows, materialize } from "./materialize.ts";
import type { WecomApprovalEvidence, WecomExecutionOptions, WecomOperationResult } from "./records.ts";
import { sendWrite } from "./send-write.ts";
import { smartpageSnapshot } from "./smartpage.ts";

interface Options {
  stateRoot: string;
  /** Smart pages that are read join this vault's sources. */
  vaultDir: string;
  connection: WecomConnectionService;
}

type Observer = (diagnostic: RunDiagnostic) => void;

export type WecomWorkspaceConnector = ReturnType<typeof createWecomWorkspaceConnector>;

export function createWecomWorkspaceConnector({ stateRoot, vaultDir, connection }: Options) {
  const log = createDiagnosticLog(join(stateRoot, "operation-diagnostics.jsonl"));
  const references = createReferenceStore(join(stateRoot, "references"));
  const standaloneScope = randomUUID();
  // Two threads must not both find a target unchanged and then both change it.
  const writes = createSerialQueue();
  let swept: Promise<unknown> | undefined;

  const cacheRoot = async (binding: string, sessionId: string = standaloneScope) =>
    join(await realpath(stateRoot), "artifacts", digestOf(binding), digestOf(sessionId));

  async function withCall<Result>(
    operation: string,
    signal: AbortSignal | undefined,
    work: (call: WecomCall) => Promise<Result>,
    observe?: Observer,
  ): Promise<Result> {
    const { fingerprint: binding, accountFingerprint: account, runner } = await connection.verifiedAccess();
    swept ??= removeWhatIsOld(stateRoot);
    await swept;
    const parent = join(stateRoot, "staging", digestOf(binding));
    await mkdir(parent, { recursive: true, mode: 0o700 });
    const staging = await realpath(await mkdtemp(join(parent, "preview-")));
    try {
      return await work({ runner: observeRunner(runner, operation, log, observe), binding, account, staging, signal });
    } finally {
      // What stays is swept a day later.
      await rm(staging, { recursive: true, force: true }).catch(() => {});
    }
  }

  async function readData(call: WecomCall, { operation, parameters }: WecomRequest, options: WecomExecutionOptions) {
    if (operation === "smartpage.pages.get") return smartpageSnapshot(call, parameters, vaultDir);
    const data = await invoke(call, operation, parameters);
    const cache = await cacheRoot(call.binding, options.sessionId);
    if (isWecomDownload(operation)) {
      return materializeDownload(data, call, options.persistDownload ?? ((file) => copyToPrivateCache(file, cache)));
    }
    const materialized = await materialize(data, call.staging, cache);
    if (operation === "mail.get") refuseMissingMails(materialized);
    return operation === "smartsheet.records.query" ? decodeSmartsheetRows(materialized) : materialized;
  }

  async function read(call: WecomCall, request: WecomRequest, options: WecomExecutionOptions) {
    const { operation } = request;
    const data = await readData(call, request, options);
    // The agenda's reads belong to no thread, and no write could follow them.
    if (options.sessionId)
      await references.remember(call.binding, options.sessionId, resourceReferences(data, operation));
    return { outcome: "succeeded", operation, data } satisfies WecomOperationResult;
  }

  async function write(call: WecomCall, request: WecomRequest, options: WecomExecutionOptions) {
    const { evidence, bindingFingerprint, operationId, sessionId } = options;
    ensure(evidence, "WECOM_APPROVAL_REQUIRED");
    ensure(bindingFingerprint === call.binding, "WECOM_ACCOUNT_CHANGED");
    const result = await writes(() => sendWrite(call, request, evidence, options.beforeSending));
    if (result.mediaUpload) {
      // No read lists uploads, so this is how a message can name one. If it isn't stored, that message is refused.
      const label = basename(textsUnder(request.parameters, /^file_path$/).join());
      const uploaded = resourceReferences(result.data, request.operation).map((entry) => ({ ...entry, label }));
      await references.remember(call.binding, sessionId, uploaded).catch(() => {});
    }
    const canonicalRequestFingerprint = canonicalWecomRequestHash(request);
    return { ...result, receipt: { bindingFingerprint, canonicalRequestFingerprint, operationId } };
  }

  async function run(input: Json, options: WecomExecutionOptions, observe: Observer): Promise<WecomOperationResult> {
    const effect = getWecomOperation(input.operation)?.effect ?? "read";
    const request = validated(input, effect);
    const { operation } = request;
    const { signal, reauthorize: force, opensBrowser, onAuthorizationUrl } = options;
    if (effect === "read") return withCall(operation, signal, (call) => read(call, request, options), observe);
    ensure(options.approved, "WECOM_APPROVAL_REQUIRED");
    if (operation !== "auth.connect")
      return withCall(operation, signal, (call) => write(call, request, options), observe);
    await connection.connect({ signal, force, opensBrowser, onAuthorizationUrl });
    return { outcome: "succeeded", operation, data: { connected: true } };
  }

  return {
    connection,
    connectionStatus: connection.status,
    /** Asked around each step of a read, so it starts no client; the read itself verifies the login. */
    bindingFingerprint: async () => (await connection.storedFingerprint()) ?? "",
    accountFingerprint: connection.accountFingerprint,

    /** Never fails: a failure is a result with a code. */
    async execute(input: Json, options: WecomExecutionOptions = {}): Promise<WecomOperationResult> {
      const runs: RunDiagnostic[] = [];
      try {
        return await run(input, options, (diagnostic) => runs.push(diagnostic));
      } catch (error) {
        const requestDispatched = runs.some(({ phase }) => phase === "operation");
        const { authorizationUrl, remoteCode } = error instanceof WecomCommandFailure ? error : ({} as Json);
        return {
          outcome: requestDispatched ? "failed" : "not_sent",
          operation: String(input.operation),
          data: { authorizationUrl, remoteCode, requestDispatched, diagnostics: runs.at(-1) },
          errorCode: codeOf(error, options.signal?.aborted ? "WECOM_CANCELLED" : "WECOM_COMMAND_FAILED"),
        };
      }
    },

    /** Returns the evidence for a write's card, with the login under which it was gathered. */
    async prepareApproval(
      input: Json,
      { signal, sessionId, trustedResourceIds = [], allowedLocalPaths = [] }: WecomExecutionOptions = {},
    ): Promise<WecomApprovalEvidence & { bindingFingerprint: string }> {
      const request = validated(input, "write");
      if (request.operation.startsWith("auth.")) return { files: {}, targets: {}, labels: {}, bindingFingerprint: "" };
      return withCall(request.operation, signal, async (call) => {
        const evidence = await prepareApproval(call, request, {
          references: await references.read(call.binding, sessionId),
          typedIds: trustedResourceIds,
          localPaths: [...allowedLocalPaths, await cacheRoot(call.binding, sessionId)],
        });
        return { ...evidence, bindingFingerprint: call.binding };
      });
    },
  };
}

/** Each mail has a code of its own. If one can be read, the model sees which of the others can't. */
function refuseMissingMails(data: unknown): void {
  const mails = recordsOf(membersOf(data).mail_list);
  const [refused] = mails.filter(({ errcode }) => errcode);
  if (refused && mails.every(({ errcode }) => errcode)) {
    const remoteCode = isSafeInteger(refused.errcode) ? refused.errcode : undefined;
    throw new WecomCommandFailure("WECOM_REMOTE_REJECTED", { remoteCode });
  }
}

function validated(input: Json, effect: WecomEffect): WecomRequest {
  const request = validateWecomRequest(input, effect);
  ensure(request, "WECOM_INVALID_INPUT");
  return request;
}

/** References name people and documents, also of deleted threads, and count for a day only. */
async function removeWhatIsOld(stateRoot: string): Promise<void> {
  const levels = { artifacts: 1, staging: 1, references: 0 };
  await Promise.all(Object.entries(levels).map(([name, level]) => removeOldEntries(join(stateRoot, name), level)));
}

/** Removes the entries, so many levels below the folder, that nothing has touched for as long as a reference lives. */
async function removeOldEntries(folder: string, levels: number): Promise<void> {
  try {
    for (const name of await readdir(folder)) {
      const path = join(folder, name);
      if (levels > 0) await removeOldEntries(path, levels - 1);
      else if (Date.now() - (await stat(path)).mtimeMs > WECOM_REFERENCE_TTL_MS) await rm(path, { recursive: true });
    }
  } catch {
    // There is none yet, or the next start tries again.
  }
}
