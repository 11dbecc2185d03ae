import { openBilling, type VelmoraSupport } from "../../../shared/account/media-billing.ts";
import type { MediaKind } from "../../../shared/account/media-models.ts";
import { type VelmoraSiteId, velmoraSite } from "../../../shared/account/sites.ts";
import type { VelmoraMediaReceipt } from "../../core/records/media-receipt-state.ts";
import { prepareOutputFolder } from "../media/output-folder.ts";
import { VelmoraMediaError } from "../media-client/media-error.ts";
import type { VelmoraMediaProvider } from "../media-client/media-provider.ts";
import { velmoraCredentialFingerprint } from "../stores/velmora-credential.ts";
import type { ReceiptPatch } from "./receipt-rules.ts";
import type { VelmoraMediaReceiptStore } from "./receipt-store.ts";
import { ResultFiles } from "./result-files.ts";

/** Binds one generation to the account that pays for it. */
export interface VelmoraExecutionContext {
  /** The API key, which is never stored. */
  credential: string;
  siteId: VelmoraSiteId;
  ownerFingerprint: string;
  logicalTaskId: string;
  sessionId: string;
  outputDirectory: string;
  projectPath: string;
  createdAt: number;
  /** Tells a repeat of the user's request from another request under the same task id. */
  requestFingerprint?: string;
}

export interface ExecutionServices {
  store: VelmoraMediaReceiptStore;
  provider: VelmoraMediaProvider;
  providerForSite?(siteId: VelmoraSiteId): VelmoraMediaProvider | undefined;
  /** A bare key belongs to the production site. */
  currentCredential(): Promise<{ apiKey: string; siteId: VelmoraSiteId } | string | null | undefined>;
  /** For a store whose callback only hands the state on: resolves when all its changes so far are on disk. */
  saved?(): Promise<void>;
  /** Is handed work whose paid result would be lost if the process ended first. */
  protect?<Result>(work: Promise<Result>): Promise<Result>;
}

type Owner = Pick<VelmoraExecutionContext, "credential" | "siteId" | "ownerFingerprint">;

export async function isCurrentOwner(services: ExecutionServices, owner: Owner): Promise<boolean> {
  const stored = await services.currentCredential();
  if (!stored) return false;
  const { apiKey, siteId } = typeof stored === "string" ? { apiKey: stored, siteId: "production" as const } : stored;
  const isSame = apiKey === owner.credential && siteId === owner.siteId;
  return isSame && velmoraCredentialFingerprint(apiKey, siteId) === owner.ownerFingerprint;
}

export interface GenerationRequest {
  kind: MediaKind;
  model: string;
  inputFingerprint: string;
  resumeOnly: boolean;
  /** Fails for a request that must not get a receipt. */
  validate(): void;
}

/** One call's hold on a generation: its owner, its receipt and its files. */
export class Generation {
  readonly context: VelmoraExecutionContext;
  readonly #services: ExecutionServices;
  /** True only for the call that created the receipt, and only until it has used that right. */
  #maySubmit = false;

  constructor(services: ExecutionServices, context: VelmoraExecutionContext) {
    this.#services = services;
    this.context = context;
  }

  get provider(): VelmoraMediaProvider {
    const { id } = velmoraSite(this.context.siteId);
    const provider = this.#services.providerForSite?.(id) ?? this.#services.provider;
    if (provider.siteId !== id) throw new Error("velmora_owner_unavailable");
    return provider;
  }

  /** Runs after every wait, so that a change of the account stops the generation at its next step. */
  async assertOwner(): Promise<VelmoraMediaProvider> {
    if (!(await isCurrentOwner(this.#services, this.context))) throw new Error("velmora_owner_unavailable");
    return this.provider;
  }

  get latest(): VelmoraMediaReceipt {
    const receipt = this.#stored();
    if (!receipt) throw new Error("velmora_receipt_unavailable");
    return receipt;
  }

  get files(): ResultFiles {
    const receipt = this.latest;
    return new ResultFiles(receipt, receipt.outputDirectory ?? this.context.outputDirectory);
  }

  /** Opens the receipt, or creates it. */
  async begin({ kind, model, inputFingerprint, resumeOnly, validate }: GenerationRequest): Promise<void> {
    await this.assertOwner();
    const { credential: _, projectPath, ...members } = this.context;
    const { siteId, requestFingerprint, outputDirectory } = members;
    const existing = this.#stored();
    if (existing && velmoraSite(existing.siteId).id !== siteId) throw new Error("velmora_owner_unavailable");
    const isOtherRequest = requestFingerprint !== undefined && requestFingerprint !== existing?.requestFingerprint;
    if (resumeOnly) {
      if (!existing) throw new Error("original_receipt_unavailable");
      if (existing.kind !== kind || existing.model !== model || isOtherRequest) throw new Error("input_conflict");
    } else {
      if (existing?.requestFingerprint && isOtherRequest) throw new Error("input_conflict");
      validate();
      // Nothing is paid for that has no place to go.
      if (!existing) await prepareOutputFolder(outputDirectory, projectPath);
      const input = { ...members, ...(projectPath && { projectPath }), inputFingerprint, kind, model };
      this.#maySubmit = this.#services.store.begin(input).created;
    }
    const refused = rejection(this.latest);
    if (refused) throw refused;
  }

  /** Sends the one request that may cost money, once the receipt that forbids a second one is on disk. */
  async submit<Answer>(
    send: (provider: VelmoraMediaProvider) => Promise<Answer>,
    beforeSending?: () => void | Promise<void>,
  ): Promise<Answer> {
    if (!this.#maySubmit) throw new Error("submission_unknown");
    await this.assertOwner();
    await beforeSending?.();
    await this.#services.saved?.();
    const provider = await this.assertOwner();
    this.#maySubmit = false;
    return send(provider);
  }

  protect<Result>(work: Promise<Result>): Promise<Result> {
    return this.#services.protect?.(work) ?? work;
  }

  /** Changes the newest version of the receipt. Identifiers that it holds already stay as they are. */
  record(patch: ReceiptPatch): VelmoraMediaReceipt {
    const { ownerFingerprint, logicalTaskId, version, support } = this.latest;
    const merged = { ...patch, support: { ...patch.support, ...support } };
    return this.#services.store.patch(ownerFingerprint, logicalTaskId, version, merged);
  }

  /** Like `record`, for what a crash must not take away. */
  async patch(patch: ReceiptPatch): Promise<VelmoraMediaReceipt> {
    const receipt = this.record(patch);
    await this.#services.saved?.();
    return receipt;
  }

  async deliver(verifiedOutputPath: string): Promise<VelmoraMediaReceipt> {
    if (this.latest.delivery === "delivered") return this.latest;
    this.record({ generation: "succeeded", delivery: "delivered", verifiedOutputPath, locatorCiphertext: null });
    await this.#trySaving();
    return this.latest;
  }

  /** Runs the steps that may involve the gateway, and keeps what a failure tells about the charge. */
  async guard<Result>(steps: () => Promise<Result>): Promise<Result> {
    try {
      return await steps();
    } catch (error) {
      if (this.latest.delivery === "delivered") throw error;
      const receipt = this.record(failurePatch(this.latest, error, { wasSent: !this.#maySubmit }));
      await this.#trySaving();
      throw rejection(receipt) ?? error;
    }
  }

  /** The outcome is the same whether or not this save succeeds: the next start would find it out again. */
  async #trySaving(): Promise<void> {
    await this.#services.saved?.().catch(() => {});
  }

  #stored(): VelmoraMediaReceipt | null {
    return this.#services.store.get(this.context.ownerFingerprint, this.context.logicalTaskId);
  }
}

export function failurePatch(
  receipt: VelmoraMediaReceipt,
  error: unknown,
  { wasSent }: { wasSent: boolean },
): ReceiptPatch {
  const answer = error instanceof VelmoraMediaError ? error : undefined;
  const support: VelmoraSupport = { ...answer?.support, ...receipt.support };
  const isIntent = receipt.submission === "intent";
  const isSent = wasSent && receipt.billing.status !== "not_submitted";
  const patch: ReceiptPatch = {
    ...(isIntent && { submission: "unknown" }),
    support,
    billing: openBilling(isSent ? "unknown" : "not_submitted", support),
  };
  const refusedWith = isIntent && answer?.code === "http_error" && answer.submitted ? (answer.httpStatus ?? 0) : 0;
  // After these statuses nothing was made. A gateway that gave up waiting, or fell over, may still be at work.
  const isRefusal = refusedWith >= 400 && refusedWith < 500 && refusedWith !== 408;
  if (!isRefusal) return patch;
  if (refusedWith !== 404) return { ...patch, generation: "failed" };
  const upstreamCode = answer?.upstreamCode;
  const failure = {
    code: "velmora_model_unavailable",
    httpStatus: 404,
    ...(upstreamCode && { upstreamCode }),
  } as const;
  return { ...patch, generation: "failed", failure };
}

function rejection({ failure, support }: VelmoraMediaReceipt): VelmoraMediaError | undefined {
  return failure && new VelmoraMediaError(failure.code, { ...failure, submitted: true, support });
}
