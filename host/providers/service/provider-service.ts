import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { installOperations, type Operations } from "../../core/operations.ts";
import type { ProviderStore } from "../settings/provider-store.ts";
import type { StructuredRequestOptions } from "../structured/structured-options.ts";
import type { VisionAttachment } from "../structured/vision-images.ts";
import { nativeSearchPages } from "../web/native/native-search.ts";
import type { WebPolicy } from "../web/native/web-target-policy.ts";
import type { ToolDefinition } from "../wire/provider-items.ts";
import { KnownModelLimits } from "./model-limits.ts";
import * as operations from "./operations.ts";
import type { StructuredCompletion } from "./structured-completion.ts";

/** Written out, since a list of operations forgets what type a caller's validator gives. */
interface StructuredOperations {
  completeStructuredPrompt<Value>(
    prompt: string,
    workspacePath: string | null | undefined,
    options: StructuredRequestOptions<Value>,
  ): Promise<StructuredCompletion<Value>>;
  completeStructuredVisionPrompt<Value>(
    prompt: string,
    workspacePath: string | null | undefined,
    attachments: readonly VisionAttachment[],
    options: StructuredRequestOptions<Value>,
  ): Promise<StructuredCompletion<Value>>;
}

export interface ProviderService
  extends Omit<Operations<typeof operations>, keyof StructuredOperations>,
    StructuredOperations {}

/**
 * Through which the application calls models. It keeps only what it found out about them: each operation reads the settings when it begins and
 * holds to them until it ends.
 */
export class ProviderService {
  readonly store: Pick<ProviderStore, "read" | "write">;
  /** Returns the key of a provider that names one in a credential store, or an empty text. */
  readonly credentialResolver: (provider: ProviderConfig) => Promise<string>;
  /** The tools of a model call that names none. */
  readonly toolCatalogue: () => readonly ToolDefinition[];
  /** The network rules of the Security Center as they are now; they come before those of a single request. */
  webSecurityPolicy?: WebPolicy;
  /** The result pages of search engines, asked in this order when no relay searches. */
  webSearchPages: readonly string[] = nativeSearchPages;
  readonly modelLimits = new KnownModelLimits();
  relayFetchImpl?: typeof fetch;
  testFetchImpl?: typeof fetch;

  constructor(
    store: Pick<ProviderStore, "read" | "write">,
    credentialResolver: (provider: ProviderConfig) => Promise<string> = async () => "",
    toolCatalogue: () => readonly ToolDefinition[] = () => [],
  ) {
    this.store = store;
    this.credentialResolver = credentialResolver;
    this.toolCatalogue = toolCatalogue;
    installOperations(this, operations);
  }
}
