/*
 * Turns a context and a request of unknown shape into one model call and one response. Both are
 * checked before the call, and the context's image references are matched with the attachments;
 * whether there are images decides between the vision and the reasoning call. One validator serves
 * the provider during the call and the result after it, and it leaves the codes of its latest
 * refusal in a variable that the diagnostics and the failure text read. Input refused before the
 * call is answered without a report.
 */
import { extname } from "node:path";
import { looksLikeCredential } from "../../../../shared/account/support-id.ts";
import { withoutControlCharacters } from "../../../../shared/media/identifiers.ts";
import { REFERENCE_TYPES } from "../../../../shared/media/reference-limits.ts";
import { normalizePromptCorvantaRevisionContext } from "../../../../shared/media/revision/context.ts";
import { claimedIdentity, identityOf } from "../../../../shared/media/revision/identity.ts";
import type {
  PromptCorvantaRevisionContext,
  PromptCorvantaRevisionResponse,
  RevisionValidationCode,
} from "../../../../shared/media/revision/records.ts";
import {
  type CheckedRequest,
  validatePromptCorvantaRevisionRequest,
} from "../../../../shared/media/revision/request.ts";
import { revisionError } from "../../../../shared/media/revision/response.ts";
import type { FrozenProviderRoute } from "../../../../shared/providers/frozen-provider-route.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { StructuredProviderError } from "../../../providers/provider-errors.ts";
import type { ProviderService } from "../../../providers/service/provider-service.ts";
import { RevisionValidationError, validateProviderResponse } from "./check-answer.ts";
import { describeFailure, explainFailure, type RevisionFailure } from "./failures.ts";
import { buildRevisionInstruction } from "./instruction.ts";

export interface RevisionOptions {
  /**
   * Has to hold an image with a path for each image reference of the context, or the request is
   * refused. Attachments that no reference names are ignored.
   */
  attachments?: readonly PromptAttachmentSnapshot[];
  /**
   * Without it, "zh-CN" goes to both the instruction and the validator, so that the two agree.
   */
  language?: string;
  /** Placed ahead of the instruction. */
  instructionFacts?: readonly string[];
  /** Null means that there is no route; without the member, the current one is used. */
  frozenRoute?: FrozenProviderRoute | null;
  /**
   * Takes the place of frozenRoute as soon as there is one image. Null then refuses the call even
   * if frozenRoute is set.
   */
  frozenVisionRoute?: FrozenProviderRoute | null;
  abortSignal?: AbortSignal;
}

export interface RevisionDiagnostic extends Partial<RevisionFailure> {
  phase: "started" | "completed" | "failed";
  elapsedMs: number;
  route: "vision" | "reasoning";
  imageCount: number;
  resultKind?: PromptCorvantaRevisionResponse["kind"];
  providerLabel?: string;
  /**
   * Can also stand on a completed run: the codes of a refused answer stay when a later answer
   * passes.
   */
  validationErrors?: readonly RevisionValidationCode[];
}

/**
 * The vision call is optional, so a provider for text alone fits as well; askModel looks for it
 * before use.
 */
type RevisionProvider = Pick<ProviderService, "completeStructuredPrompt"> &
  Partial<Pick<ProviderService, "completeStructuredVisionPrompt">>;

/** Asks the model once. Never fails and changes nothing: every failure is a response. */
export async function proposePromptCorvantaRevision(
  rawContext: unknown,
  rawRequest: unknown,
  provider: RevisionProvider,
  report: (event: RevisionDiagnostic) => void = () => {},
  options: RevisionOptions = {},
): Promise<PromptCorvantaRevisionResponse> {
  const checked = normalizePromptCorvantaRevisionContext(rawContext);
  // An unreadable context has no checked identity to quote, so null is claimed and the raw value
  // is left out.
  if (!checked.ok) return revisionError(claimedIdentity(null), "invalid_request");
  const identity = identityOf(checked.context);
  // The request is held against the normalized context, and from here on the code reads the
  // context from this result.
  const asked = validatePromptCorvantaRevisionRequest({ context: checked.context, request: rawRequest });
  if (!asked.ok) {
    // A stale version wins over other errors in the same list, so the caller can tell it from a
    // malformed request.
    return revisionError(
      identity,
      asked.errors.includes("context_version_stale") ? "stale_context" : "invalid_request",
    );
  }
  const images = referenceImages(asked.context, options.attachments ?? []);
  // Null means that a referenced image is missing. A context without image references gives an
  // empty array, which passes here and leads to the reasoning call.
  if (!images) return revisionError(identity, "invalid_request", "参考图片已不可用，请重新选择后再生成修订。");

  const { language = "zh-CN" } = options;
  // Replaced at each refusal and not cleared by a later success.
  let latestCodes: readonly RevisionValidationCode[] = [];
  const validate = (answer: unknown) => {
    try {
      return validateProviderResponse(answer, asked, language);
    } catch (error) {
      if (error instanceof RevisionValidationError) latestCodes = error.codes;
      // Thrown on, so that the provider sees the refusal too; errors of other kinds leave the
      // codes as they were.
      throw error;
    }
  };

  const run = { route: images.length > 0 ? "vision" : "reasoning", imageCount: images.length } as const;
  const startedAt = Date.now();
  // A function, because the time and the codes have to be read at the moment of the report.
  const soFar = () => ({
    ...run,
    elapsedMs: Date.now() - startedAt,
    ...(latestCodes.length > 0 && { validationErrors: latestCodes }),
  });
  report({ phase: "started", ...run, elapsedMs: 0 });
  try {
    const completion = await askModel(provider, asked, images, validate, { ...options, language });
    // A refusal at this point lands in the same catch as a failed call, and so becomes a response
    // as well.
    const response = validate(completion.value);
    const { providerLabel, responseShape, rawResponseBytes: responseBytes, repairCount } = completion;
    const figures = { providerLabel: labelForLog(providerLabel), responseShape, responseBytes, repairCount };
    report({ phase: "completed", ...soFar(), resultKind: response.kind, ...figures });
    return response;
  } catch (error) {
    const failure = describeFailure(error);
    report({ phase: "failed", ...soFar(), ...failure });
    // The codes belong to the last refused answer, which need not be the error that was caught.
    return revisionError(identity, ...explainFailure(failure, latestCodes, run.route));
  }
}

async function askModel(
  provider: RevisionProvider,
  asked: CheckedRequest,
  images: readonly PromptAttachmentSnapshot[],
  validate: (answer: unknown) => PromptCorvantaRevisionResponse,
  { instructionFacts = [], language, abortSignal, ...routes }: RevisionOptions & { language: string },
) {
  // Undefined passes through to the provider in the request; null stops here, before a prompt is
  // built.
  const frozenRoute = images.length > 0 ? routes.frozenVisionRoute : routes.frozenRoute;
  if (frozenRoute === null)
    throw new StructuredProviderError("provider_not_configured", "Frozen route was unavailable.");

  // Blank lines separate the facts from one another and from the instruction, which comes last.
  const prompt = [...instructionFacts, buildRevisionInstruction(asked, language, images)].join("\n\n");
  // No retries: the user waits in front of the prompt, and can ask again.
  const request = {
    validate,
    maxResponseBytes: 128 * 1024,
    maxTokens: 8000,
    retryDelaysMs: [],
    abortSignal,
    frozenRoute,
  };
  if (images.length === 0) return provider.completeStructuredPrompt(prompt, "", request);
  // Fails here instead of falling back on the text call, which would ask about images that the
  // model can't see.
  if (!provider.completeStructuredVisionPrompt) {
    throw new StructuredProviderError("provider_not_configured", "Structured vision is unavailable.");
  }
  return provider.completeStructuredVisionPrompt(prompt, "", images, request);
}

/** The attachment of each image reference, or null if one is missing. */
function referenceImages(
  { references }: PromptCorvantaRevisionContext,
  attachments: readonly PromptAttachmentSnapshot[],
): PromptAttachmentSnapshot[] | null {
  const images: PromptAttachmentSnapshot[] = [];
  for (const reference of references) {
    if (reference.kind !== "image") continue;
    // The id alone isn't enough: the attachment must be an image and have a path. Of two that fit,
    // the first is taken.
    const image = attachments.find(({ id, kind, path }) => id === reference.id && kind === "image" && path);
    if (!image) return null;
    // The extension is lowercased before the lookup, so "Cat.PNG" is looked up as ".png".
    const byExtension = REFERENCE_TYPES[extname(image.path).toLowerCase()]?.mimeType;
    // An empty type counts as missing, hence || and not ??. The order is attachment, reference,
    // extension, null, and the copy leaves the caller's attachment unchanged.
    images.push({ ...image, mimeType: image.mimeType || reference.mimeType || byExtension || null });
  }
  return images;
}

/** The user names providers, and may have pasted anything. */
const labelForLog = (label: string) =>
  looksLikeCredential(label) ? "[redacted]" : withoutControlCharacters(label).slice(0, 80);
